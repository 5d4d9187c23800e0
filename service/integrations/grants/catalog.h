// The outside services that an account can connect.
#pragma once

#include <array>
#include <string_view>

#include "net/integration_refusals.h"

namespace quorva::service::integrations {

struct Integration {
  std::string_view slug;
  std::string_view name;
  Phrase description;
  std::string_view category;
  std::string_view oauth_maker = {};  // Who gives out the OAuth client. Empty when a key is enough.
};

inline constexpr Integration kClio{"clio", "Clio", refusals::kAboutClio, "Legal", "Clio"};
inline constexpr Integration kDrive{"google-drive", "Google Drive", refusals::kAboutDrive, "Cloud Storage",
                                    "Google"};
inline constexpr Integration kZotero{"zotero", "Zotero", refusals::kAboutZotero, "Research"};

inline constexpr std::array kCatalog{&kClio, &kDrive, &kZotero};

}  // namespace quorva::service::integrations
