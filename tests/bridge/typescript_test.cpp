/*
 * Builds a command table out of small types made for the purpose, prints it as TypeScript and
 * compares the text with one literal. A type that reads and writes alike is printed once. Trip
 * differs by direction, so it comes out as Trip, which pages receive, and SentTrip, which they
 * send. The specializations for Season and Vehicle have to stand in an enclosing namespace and
 * ahead of their first use, which is why the unnamed namespace is closed and opened again around
 * them.
 */
#include "bridge/typescript.h"

#include <gtest/gtest.h>

#include <map>
#include <variant>

#include "bridge/command_table.h"
#include "json/words.h"
#include "tests/bridge/run_command.h"

namespace quorva {
namespace {

enum class Season { kWinter, kSummer };

struct Place {
  std::string name;
  static const json::Record record;
};
const json::Record Place::record{"Place", json::field("name", &Place::name)};

// Its record is defined further down, since the field for season needs the words of Season, which
// are specialized in between.
struct Trip {
  std::string id;
  Season season = Season::kSummer;
  std::optional<std::string> note;
  std::optional<std::string> photo;
  std::vector<Place> places;
  std::map<std::string, std::vector<std::optional<double>>> costs;
  json::Value rest;
  static const json::Record record;
};

struct Breakdown {
  Place where;
  static const json::Record record;
};
const json::Record Breakdown::record{"Breakdown", json::field("where", &Breakdown::where)};

struct Plane {
  int32_t wings = 2;
  static const json::Record record;
};
const json::Record Plane::record{"Plane", json::field("wings", &Plane::wings)};
using Vehicle = std::variant<Plane, Place>;

}  // namespace
}  // namespace quorva

// Two words may stand for one value. The first of them is the one written, so a received Trip has
// "winter" or "summer", while a sent one may also say "sun".
template <>
inline constexpr auto quorva::json::names_of<quorva::Season> =
    quorva::json::names<quorva::Season>({{quorva::Season::kWinter, "winter"},
                                         {quorva::Season::kSummer, "summer"},
                                         {quorva::Season::kSummer, "sun"}});
// The words follow the order of the alternatives in Vehicle: "plane" belongs to Plane and "place"
// to Place. Swapping them on one side alone would give each the other's kind.
template <>
inline constexpr auto quorva::json::choices_of<quorva::Vehicle> =
    quorva::json::choices<quorva::Vehicle>("Vehicle", "kind", {"plane", "place"});

namespace quorva {
namespace {

constexpr auto kNotes = json::words("short", "long");
// Each marking shows in one of the two printed types. What is never written is absent from Trip,
// and what is never read from SentTrip. A defaulted field gets a question mark in SentTrip alone,
// and null_as_empty adds null there to costs.
const json::Record Trip::record{
    "Trip",
    json::field("id", &Trip::id).never_written(),
    json::field("season", &Trip::season).defaulted(),
    json::word_field<kNotes>("note", &Trip::note),
    json::field("photo-path", &Trip::photo).omit_empty(),
    json::field("places", &Trip::places),
    json::field("costs", &Trip::costs).defaulted().null_as_empty(),
    json::field("rest", &Trip::rest).never_read(),
};

// What may be left out when it is sent is surely there when it is received.
TEST(Typescript, TellsWhatPagesSendAndReceive) {
  NoEvents events;
  CommandTable table(events);
  // The names go with the parameters in order, those filled in by the program included: "events"
  // is left out of the printed arguments. The optional guests may be left out by the page although
  // its name has no question mark.
  table.task("plan_trip", {"events", "trip", "taskId?", "guests"},
             [](Events&, Trip trip, quorva::Run, std::optional<std::vector<Place>>) { return trip; });
  table.quick("drive", {"vehicle"}, [](Vehicle) {}).refuses_with<Breakdown>();
  table.quick("plugin:window|hide", {}, [] { return std::optional<uint64_t>(); });
  table.event(Event<Trip>{"trip-planned"});
  table.event(Event<std::vector<Season>>{"seasons"});
  table.event(Event<void>{"home-again"});
  // A phrase with two texts is printed under two keys, as trip.late.one and trip.late.other. Its
  // fixed text is repeated above both.
  table.phrases({Phrase("trip.late", "{count} day late", "{count} days late"),
                 Phrase("trip.full", "No seat is left.", Fixed("trip_error:\"full\"")),
                 Phrase("trip.seats", "{count} seat", "{count} seats", Fixed("seats: {count}"))});

  const std::string printed = table.typescript();
  // What is printed ahead of the commands is not compared. Were the heading absent, substr would
  // throw and the test would fail.
  EXPECT_EQ(printed.substr(printed.find("export interface Commands")), R"(export interface Commands {
  drive: { args: { vehicle: Vehicle }; result: null; error: Breakdown };
  plan_trip: { args: { trip: SentTrip; taskId?: string | null; guests?: Place[] | null }; result: Trip };
  "plugin:window|hide": { args: None; result: number | null };
}

export interface Events {
  "home-again": null;
  seasons: ("winter" | "summer")[];
  "trip-planned": Trip;
}

export type Breakdown = {
  where: Place;
};

export type Place = {
  name: string;
};

export type Plane = {
  wings: number;
};

export type Trip = {
  season: "winter" | "summer";
  note: "short" | "long" | null;
  "photo-path"?: string;
  places: Place[];
  costs: { [key: string]: (number | null)[] };
  rest: Json;
};

export type SentTrip = {
  id: string;
  season?: "winter" | "summer" | "sun";
  note?: "short" | "long" | null;
  "photo-path"?: string | null;
  places: Place[];
  costs?: { [key: string]: (number | null)[] } | null;
};

export type Vehicle =
  | ({ kind: "plane" } & Plane)
  | ({ kind: "place" } & Place);

export const phrases = {
  "program.closing": "Quorva is closing.",
  // Fixed: "{details}"
  "program.error": "Something went wrong inside Quorva. Details: {details}",
  "task.stopped": "Stopped",
  // Fixed: "trip_error:\"full\""
  "trip.full": "No seat is left.",
  "trip.late.one": "{count} day late",
  "trip.late.other": "{count} days late",
  // Fixed: "seats: {count}"
  "trip.seats.one": "{count} seat",
  // Fixed: "seats: {count}"
  "trip.seats.other": "{count} seats",
} as const;
)");
}

}  // namespace
}  // namespace quorva
