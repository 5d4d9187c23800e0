// For tests of the AI step: a Space whose step is on, and a model that a test tells where files go.
#pragma once

#include <fmt/format.h>
#include <gmock/gmock.h>

#include <map>
#include <mutex>

#include "ai_step/ai_step.h"
#include "ai_step/store/stored_runs.h"
#include "rules/run/stored_rules.h"
#include "tests/rules/written.h"
#include "tests/sort/with_model.h"

namespace quorva::ai_step {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;
using Texts = std::vector<std::string>;

// The lambda lets any call stand here, whatever it returns. `text` need only occur somewhere in
// the message of the Error.
#define EXPECT_REFUSED(call, text) EXPECT_THAT([&] { call; }, testing::ThrowsMessage<Error>(HasSubstr(text)))

// Collects the payloads of each event by name, in the order sent. The lock is there because some
// tests flush on another thread. An event that was never sent gives an empty list, so tests can
// ask for it without checking first.
class HeardEvents : public Events {
 public:
  void send_text(std::string_view event, std::string payload) override {
    const std::lock_guard lock(mutex_);
    heard_[std::string(event)].push_back(std::move(payload));
  }
  Texts of(const std::string& event) {
    const std::lock_guard lock(mutex_);
    return heard_[event];
  }

 private:
  std::mutex mutex_;
  std::map<std::string, Texts> heard_;
};

class WithSpace : public WithModel {
 protected:
  using Run = quorva::Run;  // Not that of the test itself.

  WithSpace() {
    setenv("HOME", sandbox.path().c_str(), 1);
    std::filesystem::create_directories(root);
    space.name = "Inbox";
    space.folder_path = root;
    space.auto_run_on_change = true;
    // The stored Space has the id that `save` needs, so it must be added before the settings are
    // saved.
    space = spaces.add(space);
    save();
  }

  AiStepConfig save() { return step.set_config(space.id, settings); }
  AiStepStatus status() { return ai_step_status(*db, space.id); }

  // The order matters: automatic apply is refused until a success has been recorded for the Space.
  void trust() {
    record_ai_step_success(db, space.id);
    settings.auto_apply = true;
    save();
  }

  void add_rule(const std::string& extension, std::vector<rules::Action> actions, bool stop_on_match = true) {
    rules::Rule rule = rules::rule_of({{"file.extension", "equals", extension}}, std::move(actions));
    rule.stop_on_match = stop_on_match;
    // A rule applies to the Space through this list, in the order of the calls, so the Space must
    // be stored again too.
    space.rule_ids.push_back(*rules::create_rule(*db, rule).rule.id);
    spaces.replace(space);
  }

  // `folders` is a JavaScript object: for the name of a file, or "*", its folder, or why it stays: "already
  // filed", "?: Two clients are named". Files that it doesn't name are left out of the plan.
  void model_says(const std::string& folders) {
    // The fake server runs this on each request. It reads the file lines between `Files:` and
    // `Sorting Prompt:`, looks up each name, then `"*"`, and puts reasons for staying into
    // `leftInPlace` and the rest into `sortingPlan`. The doubled braces are for fmt; the single
    // pair takes `folders`.
    constexpr std::string_view kPlan = R"js((request) => {{
      const folders = {};
      const files = request.text.split("Files:\n")[1].split("\nSorting Prompt:")[0].split("\n").filter(Boolean).map(JSON.parse);
      const rows = files.map(({{ fileId, name }}) => ({{ file: fileId, targetFolder: folders[name] ?? folders["*"], reason: "It fits." }}));
      const stays = (row) => /^already filed|^\?/.test(row.targetFolder);
      return JSON.stringify({{ newFolders: [], sortingPlan: rows.filter((row) => row.targetFolder && !stays(row)),
                               leftInPlace: rows.filter(stays).map(({{ file, targetFolder: reason }}) => ({{ file, reason }})) }});
    }})js";
    server.play(json::to_json_string(
        json::Value::Array{json::Value::Object{{"always", true}, {"compute", fmt::format(kPlan, folders)}}}));
  }

  // Each file holds its first name.
  std::string write(const std::string& name) const { return sandbox.write("Inbox/" + name, name); }
  Texts write_all(const Texts& names) const {
    Texts paths;
    for (const std::string& name : names) paths.push_back(write(name));
    return paths;
  }

  // `rule_folder` is the folder of the rule that filed the file, and stays empty for one that no
  // rule has filed.
  void hand_over(const std::string& path, std::optional<std::string> rule_folder = {}) {
    step.leftover_taker(run).take(space, {path, std::move(rule_folder)});
  }
  void arrive(const std::string& name) { hand_over(write(name)); }
  void arrive_many(int count, const std::string& stem = "file") {
    for (int i = 0; i < count; ++i) arrive(fmt::format("{} {:03}.txt", stem, i));
  }

  CombinedPreview preview(const Texts& names) { return step.preview(space.id, write_all(names), run); }
  // `value()` throws if there was nothing to flush, so a test of an empty queue has to call
  // `flush_queue` itself.
  AiStepRunSummary flush() { return step.flush_queue(space.id, run).value(); }
  CombinedPreview flushed_preview() { return load_ai_step_run(*db, flush().run_id).preview; }

  Texts on_disk() const {
    Texts files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root)) {
      if (entry.is_regular_file()) files.push_back(entry.path().lexically_relative(root));
    }
    // The order in which a directory is read isn't fixed, and tests compare whole lists.
    std::ranges::sort(files);
    return files;
  }

  // "ai a.txt -> Letters", with "=" for a row that does not move.
  static Texts rows_of(const CombinedPreview& preview) {
    Texts rows;
    for (const PreviewRow& row : preview.rows) {
      // `?` stands for no target at all, while an empty target is the root of the Space.
      rows.push_back(fmt::format("{}{} {} {} {}", word_for(row.kind), row.ai_refined ? "+ai" : "",
                                 row.file_name, row.moves ? "->" : "=", row.target_relative.value_or("?")));
    }
    return rows;
  }

  const std::string root = sandbox / "Inbox";
  const std::shared_ptr<Database> db = Database::open(sandbox / "quorva.db", std::nullopt);
  spaces::SpaceState spaces{sandbox.path()};
  spaces::Space space;
  rules::AutomationGuards guards;
  HeardEvents events;
  bool has_unread = false;
  // Declared after the members it is built from, since they are initialized in this order. The
  // lambda reads `has_unread` at each call, so a test can change it at any time.
  AiStep step{*db, models, spaces, [this](const std::string&) { return has_unread; }, guards, events};
  // What a test changes here has no effect until `save`. The limits are left unset, so they keep
  // their stored values.
  AiStepConfigInput settings{.enabled = true, .prompt = "By project."};
  Run run;
};

}  // namespace quorva::ai_step
