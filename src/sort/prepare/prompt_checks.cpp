/*
 * Puts a sort wish to a model as up to three separate questions and turns the JSON answers into
 * structs. The public functions share one path: wish_for_facts tries to settle the wish from types
 * and dates, else a prompt is built from the choices and what is known of the files, question
 * wraps it in a request, and read_reply parses the answer, with a default struct to fall back on.
 * Subfolders and the folder for copies are then checked against the words of the wish, and two
 * patterns can overrule or fill in the answer about new folders. No state is kept between calls.
 */
#include "sort/prepare/prompt_checks.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <cctype>
#include <functional>
#include <iterator>
#include <map>
#include <utility>

#include "base/log.h"
#include "base/paths.h"
#include "base/patterns.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "llm/protocol/reply.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/folder_templates.h"
#include "sort/plan/known_folders.h"
#include "sort/prepare/check_instructions.h"
#include "sort/prepare/earlier_places.h"
#include "sort/prepare/plain_wish.h"

namespace quorva {
namespace {

using Files = std::span<const FileMetadata>;

// These limits keep the prompts short however many files or folders there are. Types past the
// eighth are dropped without a word, while upper_ones tells how many folders it left out.
constexpr size_t kTypesInProfile = 8;
constexpr size_t kNamesInProfile = 30;
// analyze_prompt sends no profile, so these names with their extensions are what its model learns
// of the files, besides their number.
constexpr size_t kNamesForRecommendation = 50;
constexpr size_t kMostFolders = 40;

// "No new folders", as a whole clause: "no new folders for photos" leaves others free, as "…, except Taxes"
// does.
constinit const FixedPattern kNoNewFolders(
    R"((?i)(?:\b(?:(?:no|without(?: any)?|(?:don[’']?t|do not|never) (?:make|create|add)(?: any)?) new (?:sub-?)?folders?|)"
    R"((?:keinen?|ohne) neuen? (?:unter)?ordner|)"
    R"((?:pas de|sans|aucun|sans créer de) nouveaux? (?:sous-)?dossiers?|)"
    R"((?:sin|ninguna|no cre(?:es|ar)) (?:nuevas? (?:sub)?carpetas?|(?:sub)?carpetas? nuevas?))|)"
    R"((?:不要?|别|別|勿)再?(?:新建|新增|(?:创建|創建|建立)(?:任何)?新的?)(?:文件夹|資料夾))(?: (?:anlegen|erstellen|machen|bitte|please))?)"
    R"((?!\W*(?:except|unless|but|besides|au(?:ß|ss)er|sauf|excepto|salvo|除)))"
    R"(\s*(?:$|[^\s\w]|(?:and|und|et|y)\b)|새(?:로운)? ?폴더(?:는|를)? ?(?:만들지|추가하지|없이))");

// "Into the folders that I have": where a model leaves the answer out.
constinit const FixedPattern kExistingFolders(
    R"((?i)(?:\bexisting (?:sub-?)?folders\b|\bfolders (?:(?:that|which) (?:are )?(?:already )?(?:here|there|exist)|(?:that )?i (?:already )?have|already (?:here|there))\b|)"
    R"((?:vorhandene|bestehende)n? (?:unter)?ordner|ordner,? die (?:ich )?(?:schon|bereits|habe)|)"
    R"(dossiers (?:existants|déjà|que j[’']ai)|carpetas (?:existentes|que (?:ya|tengo))|)"
    R"((?:现有|已有|現有)的?(?:文件夹|資料夾)|(?:기존|이미 있는) ?폴더))");

// Temperature 0 and a JSON reply suit answers that are parsed and should vary little from run to
// run; analyze_prompt raises the temperature afterwards. longest_answer is counted in tokens. A
// reply cut off there may not parse, and the callers then fall back on a default struct.
LLMRequest question(TaskType task, std::string_view instruction, std::string text, uint32_t longest_answer) {
  LLMRequest request;
  request.task_type = task;
  request.system_prompt = instruction;
  request.user_prompt = std::move(text);
  request.max_tokens = longest_answer;
  request.temperature = 0;
  request.response_format = ResponseFormat::kJson;
  return request;
}

// "N/A" is no reason, and nobody wants to sort by it.
void leave_out_nothing(std::initializer_list<std::optional<std::string>*> texts) {
  // The pointers lead into the caller's struct, so texts are cleared in place. One that is absent
  // already is skipped before says_nothing would look at it.
  for (std::optional<std::string>* text : texts)
    if (*text && says_nothing(**text)) text->reset();
}

// "12 pdf, 3 jpg, 1 (none)"
std::string types_of(Files files) {
  // The map merges spellings: "PDF" and ".pdf" both end up under "pdf". It also orders the types
  // by name, and the stable sort by count keeps that order among equal counts, so the same files
  // give the same text.
  std::map<std::string, size_t> counts;
  for (const FileMetadata& file : files) {
    const std::string type = to_lower(file.extension);
    // An extension that is empty or has nothing but dots gives npos and counts as "(none)". It
    // must not reach substr, which would throw for that position.
    const size_t begin = type.find_first_not_of('.');
    ++counts[begin == std::string::npos ? "(none)" : type.substr(begin)];
  }
  std::vector<std::pair<std::string, size_t>> types(counts.begin(), counts.end());
  std::ranges::stable_sort(types, std::greater(), &std::pair<std::string, size_t>::second);
  std::vector<std::string> texts;
  // first() must not ask for more than there is, hence the min. Of ten types, the two at the end
  // of the order by count are left out.
  for (const auto& [type, count] : std::span(types).first(std::min(types.size(), kTypesInProfile)))
    texts.push_back(fmt::format("{} {}", count, type));
  return fmt::format("{}", fmt::join(texts, ", "));
}

// Of many files, half are those whose names tell least, as "scan 88.pdf": they decide whether anything must
// be read. The others come from all over the list.
std::vector<FileMetadata> some_of(Files files, size_t most) {
  std::vector<FileMetadata> some(files.begin(), files.end());
  // A list that fits keeps its order; a longer one is reordered by the number of letters.
  if (some.size() <= most) return some;
  // Fewest letters first: "scan 88" has 4, "Tax letter" has 9. Bytes from 0x80 on belong to
  // characters outside ASCII and count as letters too, else names in other scripts would seem to
  // tell nothing. The parameter is unsigned because isalpha must not be given a negative value.
  std::ranges::stable_sort(some, {}, [](const FileMetadata& file) {
    return std::ranges::count_if(name_stem(file.name),
                                 [](unsigned char c) { return c >= 0x80 || std::isalpha(c); });
  });
  // With 100 files and most = 30, the first 15 stay, and the other 15 are spread over the 85
  // behind them: indexes 15, 20, 26 and so on up to 94. The index read is never below i, because
  // others is greater than most - odd for a list longer than most. So no slot is read after it was
  // overwritten, and no second list is needed.
  const size_t odd = most / 2, others = some.size() - odd;
  for (size_t i = odd; i < most; ++i) some[i] = some[odd + (i - odd) * others / (most - odd)];
  some.resize(most);
  return some;
}

// From the sorted folder on.
std::string way_to(const FileMetadata& file, const SortChoices& choices) {
  // The slash at the end keeps neighbours apart: with "/a/Photos" sorted, "/a/Photos 2/x.jpg"
  // doesn't count as lying within it and is given by its name alone.
  const std::string folder = choices.sorted_folder + "/";
  return file.path.starts_with(folder) ? file.path.substr(folder.size()) : file.name;
}

// The files in a few lines, and which facts some of them have.
std::string build_file_profile(Files files, const SortChoices& choices) {
  // Looks at the whole list, not at the sample, so a fact that a single file has is reported even
  // when that file isn't among the names shown.
  const auto some_have = [&](auto has) { return std::ranges::any_of(files, has); };
  std::vector<std::string> names;
  for (const FileMetadata& file : some_of(files, kNamesInProfile))
    names.push_back("  - " + way_to(file, choices));
  // Views into the files' own texts, so the files must stay in place until the check is done.
  // Those without a date are left out here but counted in files.size(), so the check gets both
  // numbers.
  std::vector<std::string_view> times;
  for (const FileMetadata& file : files)
    if (!file.modified_at.empty()) times.push_back(file.modified_at);
  const bool are_copies = without_model::are_of_few_days(times, files.size());
  return fmt::format(
      "{} files. Types: {}.\nexif_dates_present: {}. location_present: {}. finder_tags_present: {}. "
      "camera_present: {}. image_dimensions_present: {}. color_labels_present: {}.{}\nSample names:\n{}",
      files.size(), types_of(files),
      some_have([](const FileMetadata& file) { return file.exif_datetime_original.has_value(); }),
      some_have([](const FileMetadata& file) {
        return file.exif_location_city.has_value() || file.exif_location_country.has_value();
      }),
      some_have([](const FileMetadata& file) { return !file.finder_tags.empty(); }),
      some_have([](const FileMetadata& file) { return file.camera_make.has_value(); }),
      some_have([](const FileMetadata& file) { return file.image_width.has_value(); }),
      some_have([](const FileMetadata& file) { return file.color_label.has_value(); }),
      are_copies ? "\nMost were copied or saved together, on a few days: their file dates don't tell when "
                   "they are from."
                 : "",
      fmt::join(names, "\n"));
}

// A few tell what the list is about.
std::string upper_ones(std::vector<std::string> folders) {
  // The stable sort keeps the given order among folders of the same depth. Of 45 folders, the 40
  // with the fewest slashes are listed, followed by " and 5 more".
  std::ranges::stable_sort(folders, {},
                           [](const std::string& folder) { return std::ranges::count(folder, '/'); });
  const size_t shown = std::min(folders.size(), kMostFolders), left = folders.size() - shown;
  folders.resize(shown);
  return json::to_json_string(folders) + (left > 0 ? fmt::format(" and {} more", left) : "");
}

// Stands at the end of each question.
std::string told(const SortChoices& choices) {
  // Each line brings its own newline in front, so callers append the result straight to their
  // text. An empty choice adds no line. The line about contents always comes, and has_no_text goes
  // before may_read there, since leave to read is of no use without text.
  std::string text;
  if (!choices.sorted_folder.empty()) text += "\nSorted folder: " + choices.sorted_folder;
  if (!choices.beside.empty()) text += "\nBeside it: " + json::to_json_string(choices.beside);
  if (const auto there = folders_in(choices.sorted_folder); !there.empty())
    text += "\nFolders in it: " + upper_ones(there);
  if (!choices.folders.empty()) text += "\nAllowed folders: " + upper_ones(choices.folders);
  for (const auto& [folder, note] : choices.folder_notes) text += fmt::format("\n  \"{}\": {}", folder, note);
  text += choices.has_no_text ? "\nContents: these files have no text"
          : choices.may_read
              ? fmt::format("\nContents: may be read, {} documents are still unread", choices.unread)
              : "\nContents: may not be read";
  return text + "\nRespond in: " + choices.language;
}

// Only the last part of the folder has to occur: for "Work/Invoices" the wish must hold
// "Invoices". Both sides go through folder_key so that they compare alike. An empty name is
// refused first, because find would report an empty text in any wish.
bool names(std::string_view wish, std::string_view folder) {
  const std::string name = folder_key(last_name(folder).value_or(""));
  return !name.empty() && folder_key(wish).find(name) != std::string::npos;
}

// Only files in these are read and planned, so nothing is guessed: each is there, the wish names it, and no
// file shall go into it. Else none.
std::vector<std::string> meant_subfolders(const SortScope& scope, std::string_view wish,
                                          std::span<const std::string> existing) {
  // Compares whole parts from the end of the path. The slash put before both sides lets "Invoices"
  // fit "Work/Invoices" but not "Old-Invoices".
  const auto is_one = [](std::string_view folder, std::string_view told) {
    return ("/" + folder_key(folder)).ends_with("/" + folder_key(without_outer_slashes(told)));
  };
  std::vector<std::string> meant;
  for (const std::string& told : scope.from) {
    // The size before the search shows afterwards whether this name found a folder. One name may
    // add several: "Invoices" brings in both "2024/Invoices" and "2025/Invoices".
    const size_t before = meant.size();
    std::ranges::copy_if(existing, std::back_inserter(meant),
                         [&](const std::string& folder) { return is_one(folder, told); });
    // Here the source takes the place of the folder, so a target "Invoices" also hits the source
    // "Work/Invoices", but a target "Work/Invoices" doesn't hit the source "Invoices".
    const bool is_target =
        std::ranges::any_of(scope.to, [&](const std::string& target) { return is_one(told, target); });
    // One name that fails gives up the whole list, with the folders found before it. A shortened
    // list would silently leave out files that were meant, while an empty one sets no limit.
    if (meant.size() == before || is_target || !names(wish, told)) return {};
  }
  return meant;
}

// Models also say "a folder of their own".
std::optional<std::string> folder_for_copies(const SortScope& scope, std::string_view wish,
                                             std::span<const std::string> existing) {
  // as_known comes before the checks, so the wish is compared with the very name that would be
  // used, in the form in which the folder is known.
  KnownFolders known;
  for (const std::string& folder : existing) known.add(folder);
  const std::string folder = known.as_known(plain_target_folder(trim(scope.copies_to.value_or(""))).native());
  // A folder that the wish doesn't name is the model's own idea and is dropped. So is one whose
  // path still has a blank in it once the template is normalized. The result then is no folder,
  // not a guessed one.
  if (!names(wish, folder) || path_has_blank(normalize_folder_template(folder, FoldersThere(existing))))
    return std::nullopt;
  return folder;
}

// What the wish says, when it asks for types or dates and nothing else. A list of folders says more.
std::optional<without_model::PlainWish> wish_for_facts(std::string_view wish, const SortChoices& choices,
                                                       Files files = {}) {
  if (!choices.folders.empty()) return std::nullopt;
  std::vector<std::string_view> names, times;
  // Files with an EXIF date stay out of times: copying doesn't change when a picture was taken, so
  // only the other files can speak against a wish for dates.
  for (const FileMetadata& file : files) {
    names.push_back(file.name);
    if (!file.exif_datetime_original) times.push_back(file.modified_at);
  }
  auto plain = without_model::read_wish(wish, last_name(choices.sorted_folder).value_or(""),
                                        without_model::kind_of_all(names));
  if (!plain || !plain->needs_facts_alone()) return std::nullopt;
  const bool is_by_date = plain->grouping.dates != without_model::Dates::kNone;
  // File dates that crowd on a few days are no guide for sorting by date, so such a wish is given
  // back as not settled and goes to a model. A wish for types alone isn't touched by this.
  return is_by_date && without_model::are_of_few_days(times, files.size()) ? std::nullopt : plain;
}

}  // namespace

const json::Record SortChoices::record{
    "SortChoices",
    json::field("language", &SortChoices::language).defaulted(),
    json::field("sortedFolder", &SortChoices::sorted_folder).defaulted(),
    json::field("beside", &SortChoices::beside).defaulted(),
    json::field("folders", &SortChoices::folders).defaulted(),
    json::field("folderNotes", &SortChoices::folder_notes).defaulted(),
    json::field("mayRead", &SortChoices::may_read).defaulted(),
    json::field("unread", &SortChoices::unread).defaulted(),
    json::field("hasNoText", &SortChoices::has_no_text).defaulted(),
};

// "valid" is also the key that validate_sort_prompt passes to read_reply; a new name here needs
// the same one there.
const json::Record PromptValidation::record{
    "PromptValidation",
    json::field("valid", &PromptValidation::valid).defaulted(),
    json::field("reason", &PromptValidation::reason),
    json::field("suggestedPrompt", &PromptValidation::suggested_prompt),
    json::field("category", &PromptValidation::category),
};

const json::Record ContentDepth::record{
    "ContentDepth",
    json::field("level", &ContentDepth::level).defaulted(),
    json::field("confidence", &ContentDepth::confidence).defaulted(),
    json::field("reason", &ContentDepth::reason).defaulted(),
};

const json::Record MetadataSignal::record{
    "MetadataSignal",
    json::field("signal", &MetadataSignal::signal),
    json::field("reason", &MetadataSignal::reason).defaulted(),
};

const json::Record SortScope::record{
    "SortScope",
    json::field("kind", &SortScope::kind).defaulted(),
    json::field("from", &SortScope::from).defaulted(),
    json::field("to", &SortScope::to).defaulted(),
    json::field("copies_to", &SortScope::copies_to).defaulted(),
    json::field("reason", &SortScope::reason).defaulted(),
};

// A model's answer is read straight into this record. "content_depth" and "scope" are named again
// in analyze_sort_settings and must stay the same in both places. by_facts can be read from an
// answer as well, which is why that function sets it back.
const json::Record SortPreflightResult::record{
    "SortPreflightResult",
    json::field("content_depth", &SortPreflightResult::content_depth).defaulted(),
    json::field("metadata_signals", &SortPreflightResult::metadata_signals).defaulted(),
    json::field("summary", &SortPreflightResult::summary).defaulted(),
    json::field("scope", &SortPreflightResult::scope).defaulted(),
    json::field("in_subfolders", &SortPreflightResult::in_subfolders).defaulted(),
    json::field("new_names", &SortPreflightResult::new_names).defaulted(),
    json::field("remove_emptied", &SortPreflightResult::remove_emptied).defaulted(),
    json::field("only_existing", &SortPreflightResult::only_existing).defaulted(),
    json::field("by_facts", &SortPreflightResult::by_facts).defaulted(),
};

// Models are asked for the second names, and don't repeat the wish.
const json::Record PromptRecommendation::record{
    "PromptRecommendation",
    json::field("shouldSuggest", &PromptRecommendation::should_suggest).also("should_suggest"),
    json::field("originalPrompt", &PromptRecommendation::original_prompt).defaulted(),
    json::field("suggestedPrompt", &PromptRecommendation::suggested_prompt).also("suggested_prompt"),
    json::field("reason", &PromptRecommendation::reason),
    json::field("capabilities", &PromptRecommendation::capabilities).defaulted(),
};

// No files are at hand here, so wish_for_facts goes by the words and the folder's name. A wish
// that it settles now may still go to a model in analyze_sort_settings, where the file dates can
// speak against it. A default PromptValidation is valid, so both a settled wish and an unreadable
// answer let the sort go on.
PromptValidation validate_sort_prompt(LLMService& models, std::string_view prompt, uint32_t file_count,
                                      const SortChoices& choices, const Run& run) {
  if (wish_for_facts(prompt, choices)) return {};
  std::string text = fmt::format("User prompt: \"{}\"\nFile count: {}{}", prompt, file_count, told(choices));
  try {
    const LLMResponse answer = models.llm_generate(
        question(TaskType::kPromptValidate, kValidatorInstruction, std::move(text), 700), run);
    auto verdict = read_reply<PromptValidation>(answer.content, {"valid"}).value_or(PromptValidation());
    leave_out_nothing({&verdict.reason, &verdict.suggested_prompt});
    return verdict;
  } catch (const LLMError& error) {
    log_warn("Prompt validation LLM call failed: {}", loggable_text(error));
    // Passed on after logging, so that the caller can tell a call that failed from a verdict of
    // "valid".
    throw;
  }
}

// The answer of the model is corrected before it is returned: by_facts is set back, only_existing
// is settled, and folders are checked. A match of kNoNewFolders makes only_existing true whatever
// the model said; kExistingFolders counts only where the model said nothing. LLMError isn't caught
// here.
SortPreflightResult analyze_sort_settings(LLMService& models, Files files, std::string_view prompt,
                                          const SortChoices& choices, const Run& run) {
  if (const auto wish = wish_for_facts(prompt, choices, files)) {
    SortPreflightResult settings;
    // The level keeps its default, "none", because types and dates can be had without reading any
    // contents.
    settings.content_depth.confidence = "high";
    settings.in_subfolders = wish->in_subfolders;
    // Set to false and not left empty, since empty stands for a model that didn't say.
    settings.new_names = settings.only_existing = false;
    settings.by_facts = true;
    return settings;
  }
  std::string text = fmt::format("PROMPT: {}\n\nFILE PROFILE:\n{}{}", trim(prompt),
                                 build_file_profile(files, choices), told(choices));
  const LLMResponse answer = models.llm_generate(
      question(TaskType::kSortPreflight, kClassifierInstruction, std::move(text), 1024), run);
  // An unreadable answer gives the defaults: read nothing, low confidence, no scope. The patterns
  // below still apply to it.
  auto settings = read_reply<SortPreflightResult>(answer.content, {"content_depth", "scope"})
                      .value_or(SortPreflightResult());
  settings.by_facts = false;  // That is no question for a model.
  // Some leave these answers out.
  settings.only_existing =
      kNoNewFolders->matches(prompt) || settings.only_existing.value_or(kExistingFolders->matches(prompt));
  if (settings.scope) {
    // Listed once for both checks. meant_subfolders also reads scope->to, which itself stays as
    // the model gave it.
    const std::vector<std::string> existing = folders_in(choices.sorted_folder);
    settings.scope->from = meant_subfolders(*settings.scope, prompt, existing);
    settings.scope->copies_to = folder_for_copies(*settings.scope, prompt, existing);
    if (!settings.in_subfolders) settings.scope->from.clear();  // The answer contradicts itself.
  }
  return settings;
}

// A wish by date that the facts settle gets no suggestion and costs no call. One by types alone
// still goes to the model, which may find more in the names.
PromptRecommendation analyze_prompt(LLMService& models, Files files, const std::string& prompt,
                                    const SortChoices& choices, const Run& run) {
  const auto wish = wish_for_facts(prompt, choices, files);
  const bool is_by_date = wish && wish->grouping.dates != without_model::Dates::kNone;
  if (is_by_date)
    return {.should_suggest = false,
            .original_prompt = prompt,
            .suggested_prompt = {},
            .reason = {},
            .capabilities = {}};
  std::vector<std::string> names;
  for (const FileMetadata& file : some_of(files, kNamesForRecommendation))
    names.push_back(fmt::format("{} ({})", way_to(file, choices), file.extension));
  LLMRequest request = question(TaskType::kPromptRecommend, kRecommenderInstruction,
                                fmt::format("Files ({} total):\n{}\n\nUser's sorting prompt: \"{}\"{}",
                                            files.size(), fmt::join(names, "\n"), prompt, told(choices)),
                                512);
  // The wording of a suggestion may vary, unlike the answers of the other two checks, which stay
  // at 0.
  request.temperature = 0.5;
  auto advice = read_reply<PromptRecommendation>(models.llm_generate(request, run).content,
                                                 {"should_suggest", "shouldSuggest"})
                    .value_or(PromptRecommendation());
  if (advice.original_prompt.empty()) advice.original_prompt = prompt;
  leave_out_nothing({&advice.reason, &advice.suggested_prompt});
  // Must come after leave_out_nothing: a suggestion of "N/A" is nullopt by now, which turns
  // should_suggest to false. So callers find a suggested_prompt whenever should_suggest is true.
  advice.should_suggest = advice.should_suggest && advice.suggested_prompt;
  return advice;
}

}  // namespace quorva
