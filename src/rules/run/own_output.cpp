#include "rules/run/own_output.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>

#include "files/paths/file_names.h"
#include "rules/language/folders.h"
#include "rules/run/stored_rules.h"

namespace quorva::rules {
namespace {

constexpr std::string_view kPromptPrefix = "Rule: ";

std::string id_in_prompt(const std::string& rule_id) {
  return "(" + rule_id + ")";
}

// What was `before` and became `after` is `now`. Without that change, what would it be? Nothing when somebody
// has chosen what it is.
using WithoutChange = std::optional<std::string>(std::string_view now, std::string_view before,
                                                 std::string_view after);

// The folder may have been moved or renamed since, or one around it.
std::optional<std::string> folder_without_change(std::string_view now, std::string_view before,
                                                 std::string_view after) {
  while (!after.empty() && !now.empty() && name_of(now) == name_of(after)) {
    const auto cut = [](std::string_view path) { return path.substr(0, path.size() - name_of(path).size()); };
    now = cut(now), after = cut(after);
    if (now.ends_with('/') && after.ends_with('/')) now.remove_suffix(1), after.remove_suffix(1);
  }
  if (!before.starts_with(after) ||
      !(after.empty() || before.size() == after.size() || before[after.size()] == '/'))
    return std::nullopt;
  return std::string(now).append(before.substr(after.size()));
}

bool is_letter(unsigned char sign) {
  return std::isalnum(sign) || sign >= 0x80;
}

// Each with what stands in front of it: "b scan, x" gives "b", " scan" and ", x".
std::vector<std::string_view> words_of(std::string_view text) {
  std::vector<std::string_view> words;
  for (size_t begin = 0, end = 0; begin < text.size(); begin = end) {
    while (end < text.size() && !is_letter(text[end])) ++end;
    while (end < text.size() && is_letter(text[end])) ++end;
    words.push_back(text.substr(begin, end - begin));
  }
  return words;
}

// Another rule may have changed what stands between two words, but "!" alone is a word, too.
std::string_view bare(std::string_view word) {
  const auto letter = std::ranges::find_if(word, is_letter);
  return letter == word.end() ? word : std::string_view(letter, word.end());
}

bool is_same(std::string_view one, std::string_view other) {
  return bare(one) == bare(other);
}

// For each of these words its place among the others, or -1: their longest common subsequence.
std::vector<int> places_in(const std::vector<std::string_view>& others,
                           const std::vector<std::string_view>& words) {
  const size_t width = others.size() + 1;
  std::vector<int> common((words.size() + 1) * width);  // Of what follows in both.
  for (size_t i = words.size(); i-- > 0;) {
    for (size_t k = others.size(); k-- > 0;)
      common[i * width + k] = is_same(words[i], others[k])
                                  ? common[(i + 1) * width + k + 1] + 1
                                  : std::max(common[(i + 1) * width + k], common[i * width + k + 1]);
  }
  std::vector<int> places(words.size(), -1);
  for (size_t i = 0, k = 0; i < words.size() && k < others.size();) {
    if (is_same(words[i], others[k])) {
      places[i++] = static_cast<int>(k++);
    } else {
      common[(i + 1) * width + k] >= common[i * width + k + 1] ? ++i : ++k;
    }
  }
  return places;
}

// Only words that the change had added are taken out: "scan" became "scan x", and that became "Ann scan x" by
// hand. Without the change it would be "Ann scan".
std::optional<std::string> name_without_change(std::string_view now, std::string_view before,
                                               std::string_view after) {
  if (now == after) return std::string(before);
  if (before == after) return std::string(now);
  const std::string_view stem = name_stem(now);
  const auto old = words_of(name_stem(before)), changed = words_of(name_stem(after)), words = words_of(stem);
  const std::vector<int> kept = places_in(old, changed);
  if (old.empty() || std::ranges::count(kept, -1) != std::ssize(changed) - std::ssize(old))
    return std::nullopt;
  std::string name;
  bool is_same_name = false;  // Something else of it must have stayed, too.
  size_t left = changed.size() - old.size();
  const std::vector<int> places = places_in(changed, words);
  for (size_t i = 0; i < words.size(); ++i) {
    const bool is_added = places[i] >= 0 && kept[places[i]] < 0;
    is_same_name |= places[i] >= 0 && !is_added;
    if (is_added)
      --left;
    else if (i > 0 && name.empty() && places[i] >= 0 && kept[places[i]] == 0)  // The first word again.
      name.append(old[0].substr(0, old[0].size() - bare(old[0]).size())).append(bare(words[i]));
    else
      name += words[i];
  }
  if (!is_same_name || left > 0) return std::nullopt;
  name.erase(0, name.find_first_not_of(' '));
  return name.append(now.substr(stem.size()));
}

// Whether some of the words that the change had added are still there.
bool has_added_words(std::string_view now, std::string_view before, std::string_view after) {
  const auto changed = words_of(name_stem(after)), words = words_of(name_stem(now));
  const std::vector<int> kept = places_in(words_of(name_stem(before)), changed);
  for (size_t i = 0; i < changed.size(); ++i) {
    if (kept[i] < 0 && std::ranges::any_of(words, [&](auto word) { return is_same(word, changed[i]); }))
      return true;
  }
  return false;
}

// `part_of` cuts the name or the folder out of a path. `moves` begin with the newest and end with the rule's
// own.
OwnOutput::Part part_before(const std::vector<StandingMove>& moves, std::string_view now, bool is_edited,
                            std::string_view (*part_of)(std::string_view), WithoutChange without_change) {
  const StandingMove& own = moves.back();
  const std::string_view at_first = part_of(own.before_rule ? *own.before_rule : own.from);
  const OwnOutput::Part as_now{std::string(part_of(now))};
  std::string before(at_first);
  bool is_settled = false;
  for (auto move = moves.rbegin(); move != moves.rend(); ++move) {
    const std::string_view from = part_of(move->from), to = part_of(move->to);
    if (&*move != &own && from != to) {
      is_settled = true;
      // After an edit, that rule has begun at what was before it.
      const std::string_view begin = part_of(move->before_rule ? *move->before_rule : move->from);
      auto earlier = without_change(begin, before, from);
      if (earlier) earlier = without_change(to, *earlier, begin);
      if (!earlier && is_edited) return as_now;
      if (earlier) before = *earlier;
    }
    // A person may have renamed or moved the file after each of the moves, not only after the last one.
    const auto next = std::next(move);
    const auto earlier = without_change(part_of(next == moves.rend() ? now : next->from), before, to);
    if (!earlier) return as_now;
    before = *earlier;
  }
  if (is_settled && !is_edited) before = at_first;
  return {before, at_first != part_of(own.to), is_settled};
}

}  // namespace

std::string history_prompt(const Rule& rule) {
  return fmt::format("{}{} {}", kPromptPrefix, rule.name, id_in_prompt(rule.id.value_or("")));
}

OwnOutputs own_outputs(Database& db, const Rule& rule, const std::vector<std::string>& files,
                       const PlannedDisk& disk) {
  OwnOutputs outputs;
  if (!rule.id || !has_run_with_prompt(db, id_in_prompt(*rule.id))) return outputs;
  const std::string stamp = stamp_of({{rule}, {}});
  const std::string id = id_in_prompt(*rule.id);
  std::vector<std::string> on_disk;
  for (const std::string& file : files) on_disk.push_back(disk.file_at(file).on_disk);
  PlacedBy past(db);
  past.look_up(on_disk);
  for (size_t i = 0; i < files.size(); ++i) {
    std::vector<StandingMove> moves = std::move(past.moves_of(on_disk[i]));
    const std::vector<StandingMove> planned = disk.file_at(files[i]).moves;
    moves.insert(moves.begin(), planned.begin(), planned.end());
    std::erase_if(moves,
                  [](const StandingMove& move) { return !move.entry->prompt.starts_with(kPromptPrefix); });
    const auto is_own = [&](const StandingMove& move) { return move.entry->prompt.ends_with(id); };
    const auto own = std::ranges::find_if(moves, is_own);
    if (own == moves.end()) continue;
    const bool has_own_words = std::any_of(own, moves.end(), [&](const StandingMove& move) {
      const std::string& before = move.before_rule ? *move.before_rule : move.from;
      return is_own(move) && has_added_words(name_of(files[i]), name_of(before), name_of(move.to));
    });
    moves.erase(std::next(own), moves.end());
    const bool is_edited = own->entry->rule_stamp && own->entry->rule_stamp != stamp;
    OwnOutput output{.name = part_before(moves, files[i], is_edited, name_of, name_without_change),
                     .folder = part_before(moves, files[i], is_edited, folder_of, folder_without_change),
                     .is_of_edited_rule = is_edited,
                     .moves = std::move(moves)};
    output.name_is_unclear = has_own_words && !output.name.is_own;
    if (output.name.is_own || output.folder.is_own || output.name_is_unclear)
      outputs.emplace(files[i], std::move(output));
  }
  return outputs;
}

bool was_only_renamed_by_rule(PlacedBy& past, const std::string& path) {
  const std::vector<StandingMove>& moves = past.moves_of(path);
  return !moves.empty() && moves.front().entry->prompt.starts_with(kPromptPrefix) &&
         folder_of(moves.front().from) == folder_of(path);
}

}  // namespace quorva::rules
