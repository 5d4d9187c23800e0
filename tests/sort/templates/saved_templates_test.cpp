/*
 * Saves, uses and deletes templates through TemplateState on a folder in a Sandbox, then spoils
 * the file or folder beneath it in several ways. A second TemplateState on the same path plays the
 * next start of the program, so what it returns must have come from the disk. The fixed clock
 * makes the dates exact.
 */
#include "sort/templates/saved_templates.h"

#include <gtest/gtest.h>

#include "base/clock.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;

Template named(std::string id, std::string name) {
  return {
      .id = std::move(id), .name = std::move(name), .prompt = "By year", .date_created = 7, .last_used = {}};
}

TEST(SavedTemplates, AreSavedUsedAndDeletedAcrossStarts) {
  FixedClock clock(WallTime(1000s));
  const Sandbox data;
  // Neither the id "null" nor the date 7 is kept: the template gets a new id of 36 characters and
  // the clock's 1000.
  const Template taxes = TemplateState(data.path()).save_template(named("null", "Taxes"));
  EXPECT_EQ(taxes.id.size(), 36u);
  EXPECT_EQ(taxes.date_created, 1000u);

  clock.advance(60s);
  TemplateState templates(data.path());
  EXPECT_EQ(templates.use_template(taxes.id).last_used, 1060u);
  // Under an id that exists, saving replaces the template and takes the given date, 7, so the
  // count stays at one.
  EXPECT_EQ(templates.save_template(named(taxes.id, "Tax")).date_created, 7u);
  ASSERT_EQ(templates.get_templates().size(), 1u);

  templates.delete_template(taxes.id);
  EXPECT_THROW(templates.use_template(taxes.id), Error);
  EXPECT_THROW(templates.delete_template(taxes.id), Error);
  EXPECT_TRUE(TemplateState(data.path()).get_templates().empty());
}

TEST(SavedTemplates, ATemplateHasTheIdUnderWhichItIsFound) {
  const Sandbox data;
  data.write("templates/templates.json",
             R"({"templates":{"a":{"id":"b","name":"","prompt":"","dateCreated":1,"analyzeContent":true}}})");
  TemplateState templates(data.path());
  // Key "a" and id "b" disagree in the file, yet deleting by the id that the list shows must reach
  // the entry.
  templates.delete_template(templates.get_templates().at(0).id);
  EXPECT_TRUE(templates.get_templates().empty());
}

TEST(SavedTemplates, AnUnreadableFileIsKeptAside) {
  const Sandbox data;
  data.write("templates/templates.json", "{ half");
  TemplateState(data.path()).save_template(named("", "Taxes"));
  int kept = 0;
  for (const auto& file : std::filesystem::directory_iterator(data / "templates")) {
    kept += data.read(file.path().string()) == "{ half";
  }
  EXPECT_EQ(kept, 1);
}

TEST(SavedTemplates, AFailedReadCostsNoTemplate) {
  const Sandbox data;
  TemplateState(data.path()).save_template(named("", "Taxes"));
  const auto file = data / "templates/templates.json";
  std::filesystem::rename(file, data / "away");
  std::filesystem::create_directory(file);  // It can be opened, but not read.
  TemplateState templates(data.path());
  // Taking the failed read for an empty list would let this save overwrite the earlier template.
  EXPECT_THROW(templates.save_template(named("", "Photos")), Error);
  EXPECT_TRUE(std::filesystem::remove(file)) << "it was set aside";
  std::filesystem::rename(data / "away", file);
  // The same object reads the file again after its failure, so there are 1 + 1 = 2 templates.
  templates.save_template(named("", "Photos"));
  EXPECT_EQ(templates.get_templates().size(), 2u);
}

TEST(SavedTemplates, WhatCannotBeWrittenHasNotHappened) {
  const Sandbox data;
  data.write("templates", "a file where the folder should be");
  TemplateState templates(data.path());
  EXPECT_THROW(templates.save_template(named("", "Taxes")), Error);
  // The template that could not be written must not linger in memory either.
  EXPECT_TRUE(templates.get_templates().empty());
}

}  // namespace
}  // namespace quorva
