/*
 * Replaces text in the stem of a name by a regular expression. parse_find_replace compiles the
 * find text and cuts the replace text into literal pieces and numbers of groups, so a wrong
 * reference fails there and not in the middle of a run. FindReplace::apply searches a comparison
 * form of the stem within the caller's PatternBudget, but takes what it keeps from the composed
 * stem, so it has to translate places from one text to the other.
 */
#include "rules/language/find_replace.h"

#include <fmt/format.h>

#include "base/composed.h"
#include "base/number_text.h"
#include "rules/language/problems.h"
#include "rules/language/values.h"
#include "rules/language/vocabulary.h"

namespace quorva::rules {
namespace {

// Digits end a reference, so "$3_$1" means two groups and not one that is called "3_".
constinit const FixedPattern kReference(R"(\$\$|[$\\]([0-9]+)|\$\{([^}]*)\}|\$([A-Za-z_][A-Za-z0-9_]*))");

Pattern compile_find_text(std::string_view find) {
  try {
    return Pattern(comparison_text(find, true));
  } catch (const Error& error) {
    throw Error(kBadFindText, {{"find", find}, {"cause", error.sentence()}});
  }
}

// Numbers come before names, and 0 is the whole match. With three groups "$12" is not group 1 and
// a "2": it fails, unless a group has that name.
size_t group_named(const Pattern& find, const std::string& name) {
  const size_t groups = find.group_count();
  if (const auto number = parse_number<size_t>(name); number && *number <= groups) return *number;
  if (const auto named = find.group_number(name)) return *named;
  throw Error(kNoSuchGroup, {{"group", name}, {"count", groups}});
}

}  // namespace

std::optional<FindReplace> parse_find_replace(const Action& action) {
  const auto find = find_param_str(action);
  if (!find) return std::nullopt;
  FindReplace parsed{{compile_find_text(*find), std::string(*find)}, {}};

  const std::string_view replace = replace_param_str(action);
  size_t taken = 0;
  for (const PatternMatch& reference : kReference->find_all(replace)) {
    parsed.replacement.emplace_back(std::string(replace.substr(taken, reference.begin - taken)));
    taken = reference.end;
    if (reference.groups[0] == "$$") {
      parsed.replacement.emplace_back("$");
    } else {
      // Each way to write a reference fills its own group of kReference and leaves the other two
      // empty, so joining them gives the name.
      const std::string name =
          fmt::format("{}{}{}", reference.groups[1], reference.groups[2], reference.groups[3]);
      parsed.replacement.emplace_back(group_named(parsed.find.pattern, name));
    }
  }
  parsed.replacement.emplace_back(std::string(replace.substr(taken)));

  // Checked only after the references are cut out, or the backslash of "\1" would count as a
  // folder.
  for (const auto& piece : parsed.replacement) {
    const auto* text = std::get_if<std::string>(&piece);
    if (text && text->find_first_of("/\\") != std::string::npos) throw Error(kReplaceHasFolder);
  }
  return parsed;
}

std::optional<std::string> FindReplace::apply(std::string_view stem, PatternBudget& budget) const {
  const std::string text = comparison_text(stem, true);
  const std::vector<PatternMatch> matches = budget.find_all(find, text);
  if (matches.empty()) return std::nullopt;

  // What stays of the name keeps its apostrophes.
  const std::string name = composed(stem);
  // A curly apostrophe is one byte in the searched text but several in the name, so places are
  // counted from the start. If it takes three bytes, place 3 behind the apostrophe of "it's" is
  // byte 5 of the name. This holds only while the two texts differ in nothing else that changes
  // their length.
  const auto place_in_name = [&](size_t place) {
    size_t at = 0;
    for (; place > 0; --place)
      at += std::string_view(name).substr(at).starts_with(kCurlyApostrophe) ? kCurlyApostrophe.size() : 1;
    return at;
  };
  const auto kept = [&](size_t begin, size_t end) {
    return name.substr(place_in_name(begin), place_in_name(end) - place_in_name(begin));
  };
  std::string result;
  size_t taken = 0;
  for (const PatternMatch& match : matches) {
    result += kept(taken, match.begin);
    taken = match.end;
    for (const auto& piece : replacement) {
      if (const auto* written = std::get_if<std::string>(&piece)) {
        result += *written;
      } else if (const std::string_view group = match.groups[std::get<size_t>(piece)]; !group.empty()) {
        // The group is a view into text, so the distance of the pointers is its place. The text
        // must therefore live as long as the matches.
        const size_t begin = group.data() - text.data();
        result += kept(begin, begin + group.size());
      }
    }
  }
  return result + kept(taken, text.size());
}

}  // namespace quorva::rules
