// Whose folder a document would go into. Models like to file one under a customer or partner who has nothing
// to do with it. So a document that names another one, and not this one, is no good reason for that folder.
//
//   Customers customers(prompt);
//   for (const SortingPlan& row : plan) customers.know(row.target_folder);    // And those on the disk.
//   if (const auto customer = customers.mistaken(row.target_folder, evidence)) ...
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace quorva {

class Customers {
 public:
  // Whoever sorts by organisation may have them below countries.
  explicit Customers(std::string_view prompt);

  void know(std::string_view folder);  // The customer whose folder it is, if it is one's.

  // The customer of the folder, when the document is somebody else's.
  std::optional<std::string> mistaken(std::string_view folder, std::string_view evidence) const;

 private:
  using Words = std::vector<std::string>;
  struct Known {
    Words name;
    Words needed;  // What has to stand in a text beside the word by which it is found.
  };
  bool names_another(const Words& customer, std::string_view evidence) const;

  const bool look_for_region_;
  std::map<std::string, std::vector<Known>, std::less<>> known_;  // By a word of a text that may mean them.
};

// Whether a wish, or the name of a folder, is about clients, in any language of the pages.
bool speaks_of_clients(std::string_view text);

// "Kestrel" for "Clients/Australia/Kestrel/2024"; with `look_for_region` for "Australia/Kestrel", too.
std::optional<std::string> customer_folder_of_destination(std::string_view folder, bool look_for_region);
// "Kestrel Mining Pty Ltd" is in "Invoice for KESTREL mining", and "Big Blue Sky" in "BBS report".
bool name_in_text(std::string_view name, std::string_view text);
std::vector<std::string> name_words(std::string_view text);  // "KestrelCorp Café" gives kestrel, corp, cafe.

}  // namespace quorva
