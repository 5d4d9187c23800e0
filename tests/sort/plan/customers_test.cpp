/*
 * Checks how customers are recognised in texts and folder paths, and how a document that names a
 * different customer is noticed. Most expectations come from shared case tables, and each failure
 * prints its row as JSON.
 */
#include "sort/plan/customers.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/cases/cases.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using MaybeText = std::optional<std::string>;

TEST(CustomersTest, ANameIsFoundInWhatATextSays) {
  // Words are split where the letter case changes, then lowered and stripped of accents.
  EXPECT_THAT(name_words("KestrelCorp Café"), ElementsAre("kestrel", "corp", "cafe"));
  for (const json::Value& row : cases("customers", "name_in_text")) {
    EXPECT_EQ(name_in_text(text(row, "name"), text(row, "text")), flag(row, "is"))
        << json::to_json_string(row);
  }
}

TEST(CustomersTest, OnlySomeFoldersAreACustomers) {
  for (const json::Value& row : cases("customers", "customer_folder_of_destination")) {
    EXPECT_EQ(customer_folder_of_destination(text(row, "folder"), flag(row, "look_for_region")),
              read<MaybeText>(row, "is"))
        << json::to_json_string(row);
  }
}

TEST(CustomersTest, ADocumentIsSomebodyElsesWhenItNamesAnotherAndNotThisOne) {
  for (const json::Value& row : cases("customers", "mistaken_customer")) {
    Customers customers(row.find("prompt") ? text(row, "prompt") : "");
    // The folder under test is made known before the question is asked, then the others if the row
    // lists them. A new Customers for every row keeps names from leaking into the next.
    customers.know(text(row, "folder"));
    if (row.find("known")) {
      for (const std::string& folder : read<std::vector<std::string>>(row, "known")) customers.know(folder);
    }
    EXPECT_EQ(customers.mistaken(text(row, "folder"), text(row, "evidence")), read<MaybeText>(row, "is"))
        << json::to_json_string(row);
  }
}

}  // namespace
}  // namespace quorva
