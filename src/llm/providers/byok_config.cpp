/*
 * Decides which key, model and temperature a request to the user's own service gets. Names and
 * titles stand in a table indexed by the vendor, keys and models come from a switch on the chosen
 * one. The split into main and light work picks the model, and also the temperature when the
 * request has none.
 */
#include "llm/providers/byok_config.h"

#include <algorithm>
#include <array>

namespace quorva {
namespace {

struct Vendor {
  std::string_view name;
  std::string_view title;
};
// In the order of the enumeration.
constexpr std::array<Vendor, 3> kVendors{
    {{"openai", "OpenAI"}, {"anthropic", "Anthropic"}, {"openrouter", "OpenRouter"}}};

// Holds references into the config, so the config must outlive it. The same goes for the strings
// that `byok_api_key` and `byok_model_for_task` return.
struct Access {
  const std::string& api_key;
  const std::string& model;
  const std::string& nano_model;
};

Access chosen_access(const ByokConfig& config) {
  switch (config.provider) {
    case ByokVendor::kAnthropic:
      return {config.anthropic_api_key, config.anthropic_model, config.anthropic_nano_model};
    case ByokVendor::kOpenRouter:
      return {config.openrouter_api_key, config.openrouter_model, config.openrouter_nano_model};
    default:
      return {config.openai_api_key, config.openai_model, config.openai_nano_model};
  }
}

// Sorting, and writing rules; all else is light work.
bool needs_main_model(TaskType task) {
  switch (task) {
    case TaskType::kSort:
    case TaskType::kSortIterate:
    case TaskType::kSortTaxonomy:
    case TaskType::kRuleGenerate:
    case TaskType::kRuleRefine:
      return true;
    default:
      return false;
  }
}

}  // namespace

std::optional<ByokVendor> find_byok_vendor(std::string_view name) {
  const auto found = std::ranges::find(kVendors, name, &Vendor::name);
  if (found == kVendors.end()) return std::nullopt;
  // The place in the table is the value of the enumeration: "anthropic" stands at 1, which is
  // `kAnthropic`. A new vendor needs the same place in both.
  return static_cast<ByokVendor>(found - kVendors.begin());
}

ByokVendor byok_vendor_of(std::string_view setting) {
  return find_byok_vendor(setting).value_or(ByokVendor::kOpenAi);
}

std::string_view name_of(ByokVendor vendor) {
  return kVendors[static_cast<size_t>(vendor)].name;
}

std::string_view title_of(ByokVendor vendor) {
  return kVendors[static_cast<size_t>(vendor)].title;
}

const std::string& byok_api_key(const ByokConfig& config) {
  return chosen_access(config).api_key;
}

const std::string& byok_model_for_task(const ByokConfig& config, TaskType task) {
  const Access access = chosen_access(config);
  // An empty name is returned as it is; neither model stands in for the other.
  return needs_main_model(task) ? access.model : access.nano_model;
}

float byok_temperature_for(const LLMRequest& request) {
  // A given 0 counts as given. Without one `kSort` gets 0.7, `kPromptRecommend` 0.5 and
  // `kSearchParse` 0.
  if (request.temperature) return *request.temperature;
  if (needs_main_model(request.task_type)) return 0.7f;
  return request.task_type == TaskType::kPromptRecommend ? 0.5f : 0.0f;
}

}  // namespace quorva
