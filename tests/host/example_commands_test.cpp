// A whole command of each sort, as somebody writes it who is new here, and what a page makes of it. The
// pages' half is a line in and lines out; ui/bridge/bridge.ts wraps them up as call() and listen().
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <mutex>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "base/patterns.h"
#include "bridge/commands.h"
#include "host/line_calls.h"
#include "host/line_desktop.h"
#include "tests/bridge/run_command.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

// --- A short one ---

void add_caption_command(CommandTable& table) {
  table.quick("make_caption", {"place", "year"}, [](std::string place, std::optional<uint32_t> year) {
    if (place.empty()) throw Error(Sentence("A caption needs a place."));
    return year ? place + " " + std::to_string(*year) : place;
  });
}

// --- A long one, which tells how far it is and can be stopped ---

struct PrintProgress {
  std::string task_id;
  uint32_t printed = 0;
  static const json::Record record;
};
const json::Record PrintProgress::record{
    "PrintProgress",
    json::field("taskId", &PrintProgress::task_id),
    json::field("printed", &PrintProgress::printed),
};
constexpr Event<PrintProgress> kPrintProgress{"print-progress"};

uint32_t print_photos(uint32_t count, const Run& run) {
  uint32_t printed = 0;
  while (printed < count && run.wait_for(std::chrono::milliseconds(1))) {
    ++printed;
    report(run, kPrintProgress, {run.task_id(), printed}, std::chrono::hours(1));
  }
  return printed;
}

void add_print_command(CommandTable& table) {
  table.event(kPrintProgress);
  table.task("print_photos", {"count", "taskId"},
             [](uint32_t count, Run run) { return print_photos(count, run); });
}

// --- One that takes and answers a record, with a field of every sort ---

}  // namespace

// What gets names for JSON stands in the namespace quorva itself.
enum class PhotoOrder { kByDate, kByName };
template <>
inline constexpr auto json::names_of<PhotoOrder> = json::names<PhotoOrder>({{PhotoOrder::kByDate, "byDate"},
                                                                            {PhotoOrder::kByName, "byName"}});

struct Camera {
  std::string model;
  static const json::Record record;
};
const json::Record Camera::record{"Camera", json::field("model", &Camera::model)};

struct Scanner {
  uint32_t dpi = 0;
  static const json::Record record;
};
const json::Record Scanner::record{"Scanner", json::field("dpi", &Scanner::dpi)};

using PhotoOrigin = std::variant<Camera, Scanner>;
template <>
inline constexpr auto json::choices_of<PhotoOrigin> = json::choices<PhotoOrigin>("PhotoOrigin", "from",
                                                                                 {"camera", "scanner"});

namespace {

struct Period {
  std::string first_day;
  std::optional<std::string> last_day;
  static const json::Record record;
};
const json::Record Period::record{
    "Period",
    json::field("firstDay", &Period::first_day),
    json::field("lastDay", &Period::last_day),
};

struct Album {
  std::string title;
  std::optional<std::string> subtitle;
  uint32_t columns = 3;
  std::string folder;
  std::vector<std::string> people;
  std::string note;
  std::string password;
  bool is_locked = false;
  Period period;
  PhotoOrigin origin;
  std::vector<Camera> cameras;
  PhotoOrder order = PhotoOrder::kByDate;
  std::vector<std::string> tags;
  static const json::Record record;
};

// Old pages sent a single tag without its list.
void read_tags(json::Source& in, std::vector<std::string>& tags) {
  if (in.form() == json::Form::kText) {
    tags = {in.read<std::string>()};
  } else {
    in.read(tags);
  }
}

const json::Record Album::record{
    "Album",
    json::field("title", &Album::title),
    json::field("subtitle", &Album::subtitle),
    json::field("columns", &Album::columns).defaulted(),
    json::field("folder", &Album::folder).also("folderPath"),
    json::field("people", &Album::people).null_as_empty(),
    json::field("note", &Album::note).defaulted().omit_empty(),
    json::field("password", &Album::password).never_written(),
    json::field("isLocked", &Album::is_locked).never_read(),
    json::flat(&Album::period),
    json::field("origin", &Album::origin),
    json::field("cameras", &Album::cameras).drop_bad(),
    json::field("order", &Album::order),
    json::field("tags", &Album::tags).read_by<read_tags>(),
};

void add_album_command(CommandTable& table) {
  table.quick("lock_album", {"album"}, [](Album album) {
    album.is_locked = !album.password.empty();
    return album;
  });
}

// --- What a page makes of them ---

class ExampleCommandsTest : public testing::Test {
 protected:
  ExampleCommandsTest() {
    add_task_commands(table);
    add_caption_command(table);
    add_print_command(table);
    add_album_command(table);
    table.open();
    desktop.add_listener([this](const std::string& line) { hear(line); });
  }

  void send(std::string_view line) {
    calls.take(line, [this](const std::string& answer) { hear(answer); });
  }
  void hear(const std::string& line) {
    std::lock_guard lock(mutex);
    lines.push_back(line);
  }

  // What came back, once every call is answered.
  std::vector<std::string> heard() {
    calls.wait_until_answered();
    std::lock_guard lock(mutex);
    return std::exchange(lines, {});
  }

  std::string lock(std::string_view album) {
    return run_command(table, "lock_album", R"({"album":)" + std::string(album) + "}");
  }

  LineDesktop desktop;
  CommandTable table{desktop};
  LineCalls calls{table, desktop.dialogs()};
  std::mutex mutex;
  std::vector<std::string> lines;
};

TEST_F(ExampleCommandsTest, AQuickCommandAnswersOrSaysWhyNot) {
  send(R"({"id":1,"command":"make_caption","args":{"place":"Lisbon","year":2019}})");
  EXPECT_THAT(heard(), ElementsAre(R"({"id":1,"result":"Lisbon 2019"})"));
  send(R"({"id":2,"command":"make_caption","args":{"place":""}})");
  EXPECT_THAT(heard(), ElementsAre(R"({"id":2,"error":"A caption needs a place."})"));
  send(R"({"id":3,"command":"make_caption","args":{"city":"Lisbon"}})");
  EXPECT_THAT(heard(), ElementsAre(HasSubstr("missing required key place")));
}

TEST_F(ExampleCommandsTest, ATaskTellsItsFirstAndItsLastProgressHoweverFastItIs) {
  send(R"({"id":1,"command":"print_photos","args":{"count":20,"taskId":"a"}})");
  EXPECT_THAT(heard(), ElementsAre(R"({"event":"print-progress","payload":{"taskId":"a","printed":1}})",
                                   R"({"event":"print-progress","payload":{"taskId":"a","printed":20}})",
                                   R"({"id":1,"result":20})"));
}

TEST_F(ExampleCommandsTest, ATaskStopsWhenThePageSaysSoAndTellsHowFarItGot) {
  desktop.add_listener([this](const std::string& line) {
    if (!line.ends_with(R"("printed":1}})")) return;
    send(R"({"id":2,"command":"cancel_sort_task","args":{"taskId":"a"}})");
  });
  send(R"({"id":1,"command":"print_photos","args":{"count":4000000000,"taskId":"a"}})");

  std::vector<std::string> lines = heard();
  EXPECT_EQ(std::erase(lines, R"({"id":2,"result":null})"), 1u);  // It may come at any moment.
  ASSERT_GE(lines.size(), 2u);
  const auto printed = json::Members(lines.back()).read<uint32_t>("result");
  EXPECT_THAT(lines[lines.size() - 2], EndsWith("\"printed\":" + std::to_string(printed) + "}}"));
}

constexpr std::string_view kWholeAlbum =
    R"({"title":"Lisbon","subtitle":"In spring","columns":4,"folder":"/photos","people":["Ana"],"note":"Rain",)"
    R"("password":"secret","firstDay":"2019-04-01","lastDay":"2019-04-09","origin":{"from":"scanner","dpi":600},)"
    R"("cameras":[{"model":"X1"}],"order":"byName","tags":["sea"]})";

TEST_F(ExampleCommandsTest, ARecordComesBackAsItsTableSays) {
  const std::string_view terse =
      R"({"title":"Lisbon","folderPath":"/photos","people":null,"password":"","firstDay":"2019-04-01",)"
      R"("origin":{"model":"X1","from":"camera"},"cameras":[{"model":"X1"},{"modl":"X2"},7],"order":"byDate",)"
      R"("tags":"sea"})";
  EXPECT_EQ(
      lock(kWholeAlbum),
      R"({"title":"Lisbon","subtitle":"In spring","columns":4,"folder":"/photos","people":["Ana"],"note":"Rain",)"
      R"("isLocked":true,"firstDay":"2019-04-01","lastDay":"2019-04-09","origin":{"from":"scanner","dpi":600},)"
      R"("cameras":[{"model":"X1"}],"order":"byName","tags":["sea"]})");
  EXPECT_EQ(
      lock(terse),
      R"({"title":"Lisbon","subtitle":null,"columns":3,"folder":"/photos","people":[],)"
      R"("isLocked":false,"firstDay":"2019-04-01","lastDay":null,"origin":{"from":"camera","model":"X1"},)"
      R"("cameras":[{"model":"X1"}],"order":"byDate","tags":["sea"]})");
}

TEST_F(ExampleCommandsTest, ThePagesAreCompiledWithWhatTheRecordSays) {
  const std::string types = table.typescript();
  EXPECT_THAT(types, HasSubstr("  lock_album: { args: { album: SentAlbum }; result: Album };\n"));
  EXPECT_THAT(types, HasSubstr(R"(
export type Album = {
  title: string;
  subtitle: string | null;
  columns: number;
  folder: string;
  people: string[];
  note?: string;
  isLocked: boolean;
  firstDay: string;
  lastDay: string | null;
  origin: PhotoOrigin;
  cameras: Camera[];
  order: "byDate" | "byName";
  tags: string[];
};

export type SentAlbum = {
  title: string;
  subtitle?: string | null;
  columns?: number;
  folder: string;
  people: string[] | null;
  note?: string;
  password: string;
  firstDay: string;
  lastDay?: string | null;
  origin: PhotoOrigin;
  cameras: Camera[];
  order: "byDate" | "byName";
  tags: string[];
};
)"));

  // And the core keeps to it: what the pages may leave out or set to null, and nothing else, it takes so.
  const auto is_taken = [&](const json::Value::Object& album) {
    return !lock(json::to_json_string(album)).starts_with("refused");
  };
  const std::string sent = types.substr(types.find("export type SentAlbum"));
  const auto whole = json::from_json<json::Value>(kWholeAlbum);
  for (const auto& [key, value] : *whole.get<json::Value::Object>()) {
    const auto line = Pattern("  " + key + R"((\??): (.*);)").find(sent);
    ASSERT_TRUE(line) << key;
    json::Value::Object album = *whole.get<json::Value::Object>();
    album[key] = nullptr;
    EXPECT_EQ(is_taken(album), line->groups[2].ends_with("| null")) << key;
    album.erase(key);
    EXPECT_EQ(is_taken(album), line->groups[1] == "?") << key;
  }
}

}  // namespace
}  // namespace quorva
