// The outside services that an account can connect.
#pragma once

#include <array>
#include <string_view>

namespace quorva::service::integrations {

struct Integration {
  std::string_view slug;
  std::string_view name;
  std::string_view description;
  std::string_view category;
  std::string_view oauth_maker = {};  // Who gives out the OAuth client. Empty when a key is enough.
};

inline constexpr Integration kClio{
    "clio", "Clio", "Match documents to your firm's matters, review each one, and upload them to Clio.",
    "Legal", "Clio"};
inline constexpr Integration kDrive{
    "google-drive", "Google Drive",
    "Sort a folder in Google Drive where it is. You see the plan first, and can undo it.", "Cloud Storage",
    "Google"};
inline constexpr Integration kZotero{
    "zotero", "Zotero", "File a folder of PDF papers into your Zotero collections, each with its citation.",
    "Research"};

inline constexpr std::array kCatalog{&kClio, &kDrive, &kZotero};

}  // namespace quorva::service::integrations
