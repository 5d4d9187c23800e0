#include "os/dialogs/steering.h"

#include <fmt/format.h>

#include <algorithm>
#include <filesystem>

namespace quorva::dialogs {
namespace {

constexpr int kLooks = 15;
constexpr std::chrono::milliseconds kPause{100};
constexpr size_t kMostWidgets = 500;  // A dialog has about 70 outside its lists.

// What a dialog shows.
struct Sight {
  std::optional<Widget> chooser;  // The dialog has this role, and so has the part of it that takes actions.
  std::vector<Widget> text_boxes;
};

bool is_list(Role role) {
  return role == Role::kTable || role == Role::kTreeTable || role == Role::kListBox;
}

// Lists are not entered: they have a widget for every file. Nor is what is hidden: there lie the boxes that
// rename a file and make a folder.
Sight look_at(const Widget& dialog) {
  Sight sight;
  std::vector<Widget> open = dialog.children();
  for (size_t seen = 0; !open.empty() && seen < kMostWidgets; ++seen) {
    const Widget widget = std::move(open.back());
    open.pop_back();
    if (!widget.is_showing()) continue;
    const Role role = widget.role();
    if (role == Role::kFileChooser) sight.chooser = widget;
    if (role == Role::kText) sight.text_boxes.push_back(widget);
    if (!is_list(role)) std::ranges::move(widget.children(), std::back_inserter(open));
  }
  if (!open.empty()) return {};  // What was not seen may be the name box of a Save dialog.
  return sight;
}

// Looks until something is found, for a second or two.
template <class Look>
auto patiently(const Run& run, Look look) -> decltype(look()) {
  for (int i = 0; i < kLooks; ++i) {
    if (auto found = look()) return found;
    if (!run.wait_for(kPause)) break;
  }
  return std::nullopt;
}

// The name box of a Save dialog has a label; that of an Open dialog has none.
std::optional<Widget> find_file_name_box(const Widget& dialog) {
  const std::vector<Widget> boxes = look_at(dialog).text_boxes;
  if (boxes.size() != 1 || boxes.front().has_label()) return std::nullopt;
  return boxes.front();
}

std::string program_of(pid_t process) {
  constexpr std::string_view kReplaced = " (deleted)";  // By an update, while it runs.
  std::error_code not_ours_to_know;
  std::string name =
      std::filesystem::read_symlink(fmt::format("/proc/{}/exe", process), not_ours_to_know).filename();
  if (name.ends_with(kReplaced)) name.resize(name.size() - kReplaced.size());
  return name.empty() ? "unknown" : name;
}

}  // namespace

void steer_file_dialog(const Widget& window, pid_t process, const PathForDialog& path_for, const Run& run) {
  if (window.role() != Role::kFileChooser) return;
  const std::optional<Sight> first = patiently(run, [&]() -> std::optional<Sight> {
    Sight sight = look_at(window);
    return sight.chooser ? std::optional(std::move(sight)) : std::nullopt;
  });
  if (!first) return;

  const std::optional<std::string> path =
      path_for({program_of(process), window.name(), !first->text_boxes.empty()});
  if (!path || !first->chooser->do_action("show_location")) return;
  if (const auto box = patiently(run, [&] { return find_file_name_box(window); })) box->set_text(*path);
}

}  // namespace quorva::dialogs
