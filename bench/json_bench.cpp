// Reads and writes a sort result of 10,000 rows through the record engine and, in the same run, through a
// general JSON library.
#include <benchmark/benchmark.h>

#include <chrono>
#include <nlohmann/json.hpp>

#include "bench/ratio.h"
#include "json/record.h"

namespace quorva {
namespace {

// Times a sort result's way from JSON text into structs and back, against nlohmann/json on the
// same text. Row and SortResult each have a static record that ties the names in the JSON to the
// members, so a new member needs an entry there to be written or read. The text is made once, by
// the record engine itself, and that engine has to give it back byte for byte in each round.
struct Row {
  std::string file;
  std::string target_folder;
  std::optional<std::string> rename;
  std::optional<std::string> reason;
  std::optional<bool> rerouted;
  std::optional<std::string> source_path;
  static const json::Record record;
};
const json::Record Row::record{
    "Row",
    json::field("file", &Row::file),
    json::field("targetFolder", &Row::target_folder),
    json::field("rename", &Row::rename),
    json::field("reason", &Row::reason),
    json::field("rerouted", &Row::rerouted).omit_empty(),
    json::field("sourcePath", &Row::source_path).omit_empty(),
};

struct SortResult {
  std::vector<std::string> new_folders;
  std::vector<Row> plan;
  double confidence = 0;
  static const json::Record record;
};
const json::Record SortResult::record{
    "SortResult",
    json::field("newFolders", &SortResult::new_folders),
    json::field("plan", &SortResult::plan),
    json::field("confidence", &SortResult::confidence),
};

std::string sort_result_of(size_t rows) {
  SortResult result{.new_folders = {"Taxes/2024", "Photos"}, .confidence = 0.93};
  for (size_t i = 0; i < rows; ++i) {
    // The "ü" takes two bytes in UTF-8, so the text is not plain ASCII. The quotes in the reason
    // below have to be escaped.
    const std::string name = "Rechnung Müller " + std::to_string(i) + ".pdf";
    Row& row = result.plan.emplace_back();
    row.file = name;
    row.target_folder = "Taxes/" + std::to_string(2000 + i % 25);
    // Rows 0, 3, 6 and so on get a new name, so the field comes both with and without a value.
    if (i % 3 == 0) row.rename = "2024-05 " + name;
    row.reason = "The invoice \"No. " + std::to_string(i) + "\" names the year.";
    row.source_path = "/home/anna/Downloads/" + name;
  }
  return json::to_json_string(result);
}

void read_and_write_sort_result(benchmark::State& state) {
  using Clock = std::chrono::steady_clock;
  const std::string text = sort_result_of(10'000);
  Clock::duration ours{}, theirs{};
  for (auto _ : state) {
    const auto start = Clock::now();
    const std::string written = json::to_json_string(json::from_json<SortResult>(text));
    // One reading of the clock ends our time and starts the rival's. The check of the texts comes
    // after both.
    const auto between = Clock::now();
    const std::string rival = nlohmann::json::parse(text).dump();
    theirs += Clock::now() - between;
    ours += between - start;
    // nlohmann/json sorts the keys of an object by name, so its text has another order but the
    // same length. That is why just the sizes are compared for it.
    if (written != text || rival.size() != text.size())
      state.SkipWithError("The text did not come back whole.");
  }
  // A limit of 1 means no slower than the general library.
  tell_ratio(state, ours, "a general JSON library", theirs, 1);
  state.SetBytesProcessed(state.iterations() * text.size());
}
BENCHMARK(read_and_write_sort_result)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorva
