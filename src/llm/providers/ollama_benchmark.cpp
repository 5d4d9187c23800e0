#include "llm/providers/ollama_benchmark.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <cmath>

#include "base/clock.h"
#include "base/log.h"
#include "json/value.h"
#include "net/endpoints.h"
#include "net/http.h"

namespace quorva {

const json::Record BenchmarkTest::record{
    "BenchmarkTest",
    json::field("durationMs", &BenchmarkTest::duration_ms),
    json::field("error", &BenchmarkTest::error).omit_empty(),
    json::field("name", &BenchmarkTest::name),
    json::field("passed", &BenchmarkTest::passed),
    json::field("tokens", &BenchmarkTest::tokens).omit_empty(),
    json::field("tokensPerSec", &BenchmarkTest::tokens_per_sec).omit_empty(),
};

const json::Record OllamaBenchmark::record{
    "OllamaBenchmark",
    json::field("avgTokensPerSec", &OllamaBenchmark::avg_tokens_per_sec),
    json::field("canRunLocally", &OllamaBenchmark::can_run_locally),
    json::field("model", &OllamaBenchmark::model),
    json::field("rating", &OllamaBenchmark::rating),
    json::field("recommendation", &OllamaBenchmark::recommendation),
    json::phrase_field("recommendationPhrase", &OllamaBenchmark::recommendation),
    json::field("tests", &OllamaBenchmark::tests),
    json::field("testsPassed", &OllamaBenchmark::tests_passed),
    json::field("testsTotal", &OllamaBenchmark::tests_total),
};

namespace {

using namespace std::chrono_literals;
using json::Value;

struct Question {
  const char* name;
  const char* prompt;
};
constexpr Question kQuestions[] = {
    {"minimal", "Classify: report.pdf"},
    {"short",
     "Analyze these files and organize them: invoice.pdf, vacation.jpg, notes.txt. Return JSON with file and "
     "target_folder."},
    {"medium",
     "Organize these files into folders:\n"
     "report_q1.pdf, family_photo.jpg, meeting_notes.txt, budget.xlsx, contract_v2.pdf, screenshot.png, "
     "resume.docx, playlist.m3u, readme.md, logo.svg\n"
     "Return a JSON array with file and target_folder for each."},
};

struct Verdict {
  double speed;  // From which on it holds, in tokens per second.
  const char* rating;
  bool can_run_locally;
  const Phrase& recommendation;
};
constexpr Verdict kVerdicts[] = {
    {20, "excellent", true, kRunsGreat},      {10, "good", true, kRunsWell},
    {5, "fair", true, kRunsFairly},           {2, "poor", false, kRunsSlowly},
    {0, "inadequate", false, kRunsTooSlowly},
};
constexpr Verdict kAllFailed{0, "inadequate", false, kRunsNot};

// How much the model has written in how much time.
struct Output {
  uint64_t tokens = 0;
  uint64_t nanoseconds = 0;
  double speed() const { return nanoseconds ? double(tokens) / (double(nanoseconds) / 1e9) : 0; }
};

double to_one_decimal(double value) {
  return std::round(value * 10) / 10;
}

HttpRequest make_request(const std::string& host, const std::string& model, const Question& question) {
  const Value options = Value::Object{{"num_predict", 100}, {"temperature", 0.1}};
  const Value body = Value::Object{{"model", model},
                                   {"prompt", question.prompt},
                                   {"stream", false},
                                   {"think", false},
                                   {"options", options}};
  HttpRequest request = json_post(host + "/api/generate", json::to_json_string(body));
  request.limits = {.connect = 90s, .total = 90s};
  return request;
}

// Answers why the test failed, or nothing.
std::optional<std::string> read_answer(HttpResponse& response, Output& output) {
  const std::string body = response.text_if_readable();
  if (!response.ok()) return fmt::format("{}: {}", response.status_text(), body);
  const auto answer = json::parse_if_json(body);
  if (!answer) return "Failed to parse response";
  output = {answer->count_at("/eval_count").value_or(0), answer->count_at("/eval_duration").value_or(0)};
  return std::nullopt;
}

BenchmarkTest run_test(const HttpRequest& request, const char* name, Output& output, const Run& run) {
  BenchmarkTest test;
  test.name = name;
  const SteadyTime begin = steady_now();
  const auto stop_watch = [&] {
    test.duration_ms = std::chrono::duration_cast<std::chrono::milliseconds>(steady_now() - begin).count();
  };
  try {
    HttpResponse response = send(request, run);
    stop_watch();
    test.error = read_answer(response, output);
  } catch (const HttpError& error) {
    stop_watch();
    test.error = error.what();
  }
  test.passed = !test.error;
  if (test.passed) {
    test.tokens = output.tokens;
    test.tokens_per_sec = to_one_decimal(output.speed());
  }
  return test;
}

}  // namespace

OllamaBenchmark benchmark_ollama_model(const std::string& model, const std::optional<std::string>& host,
                                       const Run& run) {
  log_info("Benchmarking Ollama model: {}", model);
  OllamaBenchmark benchmark;
  benchmark.model = model;
  benchmark.tests_total = std::size(kQuestions);
  Output all;
  for (const Question& question : kQuestions) {
    Output output;
    const auto request = make_request(host ? *host : address_of(Endpoint::kOllama), model, question);
    benchmark.tests.push_back(run_test(request, question.name, output, run));
    benchmark.tests_passed += benchmark.tests.back().passed;
    all.tokens += output.tokens;
    all.nanoseconds += output.nanoseconds;
  }

  const Verdict& verdict =
      benchmark.tests_passed == 0
          ? kAllFailed
          : *std::ranges::find_if(kVerdicts, [&](const Verdict& one) { return all.speed() >= one.speed; });
  benchmark.avg_tokens_per_sec = to_one_decimal(all.speed());
  benchmark.can_run_locally = verdict.can_run_locally;
  benchmark.rating = verdict.rating;
  benchmark.recommendation = verdict.recommendation;
  return benchmark;
}

}  // namespace quorva
