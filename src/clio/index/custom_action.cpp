/*
 * Makes sure that Clio holds the link to the service's page, by comparing what is there with what
 * is wanted. It reads the custom actions first, then sends a POST when none is ours, a PATCH when
 * ours leads elsewhere, and nothing when it is right.
 */
#include "clio/index/custom_action.h"

#include <fmt/format.h>

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "account/service_calls.h"

namespace quorva::clio {
namespace {

constexpr const char* kLabel = "Open in Quorva";
constexpr const char* kMatterView = "matters/show";

struct CustomActionRow {
  int64_t id = 0;
  std::optional<std::string> label;
  std::optional<std::string> target_url;
  std::optional<std::string> ui_reference;
  static const json::Record record;
};

struct CustomActionPage {
  std::vector<CustomActionRow> data;
  static const json::Record record;
};

const json::Record CustomActionRow::record{
    "CustomActionRow",
    json::field("id", &CustomActionRow::id),
    json::field("label", &CustomActionRow::label).defaulted(),
    json::field("target_url", &CustomActionRow::target_url).defaulted(),
    json::field("ui_reference", &CustomActionRow::ui_reference).defaulted(),
};

const json::Record CustomActionPage::record{"CustomActionPage", json::field("data", &CustomActionPage::data)};

// The address takes no part: a link with an outdated one must still count as ours, or it would be
// added again instead of corrected. A missing label or reference equals neither constant.
bool is_ours(const CustomActionRow& row) {
  return row.label == kLabel && row.ui_reference == kMatterView;
}

}  // namespace

void ensure_custom_action(Client& clio) {
  const std::string target = service_url("/integrations/clio/open");
  const json::Value::Object action{{"label", kLabel}, {"target_url", target}, {"ui_reference", kMatterView}};
  const auto page = clio.get<CustomActionPage>(
      "/api/v4/custom_actions.json?fields=id,label,target_url,ui_reference&limit=200");
  // If several fit, only the first is looked at and corrected.
  const auto ours = std::ranges::find_if(page.data, is_ours);
  if (ours == page.data.end()) {
    clio.write<json::Value>("POST", "/api/v4/custom_actions.json", action);
  } else if (ours->target_url != target) {
    clio.write<json::Value>("PATCH", fmt::format("/api/v4/custom_actions/{}.json", ours->id), action);
  }
}

}  // namespace quorva::clio
