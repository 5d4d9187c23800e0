/*
 * Reads and writes a file's tags as one extended attribute. Changes to an existing list go through
 * `change_tags`, which reads the old tags, lets a callback edit a copy and writes only if the two
 * differ. Names pass `checked` before the file is touched. The reason for a failure travels in
 * errno to `refusal`, so no other system call may come between.
 */
#include "os/file_tags.h"

#include <fmt/format.h>
#include <linux/limits.h>
#include <sys/xattr.h>

#include <algorithm>
#include <optional>
#include <string_view>

#include "base/text.h"
#include "os/file_facts.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

using Tags = std::vector<std::string>;

constexpr const char* kAttribute = "user.xdg.tags";

void add_once(Tags& tags, std::string_view tag) {
  if (!tag.empty() && std::ranges::find(tags, tag) == tags.end()) tags.emplace_back(tag);
}

// Nothing when the system won't tell; errno says why.
std::optional<Tags> stored_tags(const fs::path& file) {
  // Asks only for the length, so that a file without tags needs no large buffer.
  if (getxattr(file.c_str(), kAttribute, nullptr, 0) < 0) {  // As with most files.
    return errno == ENODATA ? std::optional(Tags()) : std::nullopt;
  }
  // This is the largest value Linux allows, so one read holds the whole list even if it grew since
  // the call above.
  std::string list(XATTR_SIZE_MAX, '\0');
  const ssize_t length = getxattr(file.c_str(), kAttribute, list.data(), list.size());
  if (length < 0) return std::nullopt;
  list.resize(static_cast<size_t>(length));
  Tags tags;
  // A list "Tax, 2024,Tax" gives "Tax" and "2024".
  for (const std::string_view tag : split(list, ',')) add_once(tags, trim(tag));
  return tags;
}

Tags checked(const Tags& names) {
  Tags tags;
  for (const std::string& name : names) {
    if (trim(name).empty()) throw Error(kTagWithoutName);
    // Stored with a comma, the name would be read back as two tags.
    if (name.find(',') != std::string::npos) throw Error(kTagWithComma, {{"tag", name}});
    add_once(tags, trim(name));
  }
  return tags;
}

Error refusal() {
  return errno == ENOTSUP ? Error(kDiskWithoutTags) : system_error();
}

template <class Change>
Tags change_tags(const fs::path& file, Change change) {
  const auto facts = file_facts(file);
  if (facts && facts->kind == FileKind::kLink) throw Error(kLinkWithTags);
  const std::optional<Tags> before = stored_tags(file);
  if (!before) throw refusal();

  Tags after = *before;
  change(after);
  // Order counts: replacing "a,b" with "b,a" is a change and gets written.
  if (after == *before) return after;
  const std::string list = fmt::format("{}", fmt::join(after, ","));
  // With no tags left the attribute goes away instead of staying empty. Neither call follows
  // links, so a link that took the file's place after the check above cannot lead the write to its
  // target.
  const int failed = list.empty() ? lremovexattr(file.c_str(), kAttribute)
                                  : lsetxattr(file.c_str(), kAttribute, list.data(), list.size(), 0);
  if (failed) throw refusal();
  return *before;
}

}  // namespace

Tags read_file_tags(const fs::path& file) {
  return stored_tags(file).value_or(Tags());
}

Tags add_file_tags(const fs::path& file, const Tags& tags) {
  return change_tags(file, [added = checked(tags)](Tags& all) {
    for (const std::string& tag : added) add_once(all, tag);
  });
}

Tags replace_file_tags(const fs::path& file, const Tags& tags) {
  return change_tags(file, [wanted = checked(tags)](Tags& all) { all = wanted; });
}

void give_file_tags(int descriptor, const Tags& tags) {
  // The names are joined without `checked`, so they must come here free of commas.
  const std::string list = fmt::format("{}", fmt::join(tags, ","));
  if (list.empty()) return;
  if (fsetxattr(descriptor, kAttribute, list.data(), list.size(), 0) != 0 && errno != ENOTSUP)
    throw system_error();
}

}  // namespace quorva
