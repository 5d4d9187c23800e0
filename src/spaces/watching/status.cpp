/*
 * Lays out the watcher's status and the news of a renamed file as JSON records. The unwatched
 * Spaces go out twice from one map: under their own name, and again as phrases through the
 * PhraseOf that is made here for a map of sentences. Because both fields share that map, the
 * phrase half neither clears it nor adds to it.
 */
#include "spaces/watching/status.h"

#include "json/sentence.h"

template <>
struct quorva::json::PhraseOf<std::map<std::string, quorva::Sentence>> {
  using Sentences = std::map<std::string, Sentence>;
  static constexpr Type type{.kind = Kind::kAny,
                             .choice_name = "{ [key: string]: SaidPhrase | null }",
                             .clear = [](void*) {},
                             .to_value = [](const void* value) -> Value {
                               Value::Object phrases;
                               for (const auto& [id, sentence] : *static_cast<const Sentences*>(value))
                                 phrases[id] = phrase_value(sentence);
                               // With no sentences this gives an empty Value, the null of
                               // `choice_name`, and not an empty object.
                               return phrases.empty() ? Value() : Value(std::move(phrases));
                             },
                             .from_value =
                                 [](void* out, const Value& value) {
                                   // Walks the ids that are already in the map, so `unwatched`
                                   // must have been read before. With "a" in the map and phrases
                                   // for "a" and "b", the one for "b" is passed over.
                                   for (auto& [id, sentence] : *static_cast<Sentences*>(out))
                                     if (const Value* phrase = value.find(id)) read_phrase(sentence, *phrase);
                                 }};
};

namespace quorva::spaces {

const json::Record WatcherStatus::record{
    "WatcherStatus",
    json::field("active_spaces", &WatcherStatus::active_spaces),
    json::field("queue_depth", &WatcherStatus::queue_depth),
    json::field("currently_indexing", &WatcherStatus::currently_indexing),
    json::field("files_indexed_since_launch", &WatcherStatus::files_indexed_since_launch),
    json::field("events_dropped_since_launch", &WatcherStatus::events_dropped_since_launch),
    json::field("unwatched", &WatcherStatus::unwatched).omit_empty(),
    json::phrase_field("unwatched_phrases", &WatcherStatus::unwatched),
};

const json::Record RenamedFile::record{
    "RenamedFile",
    json::field("old_path", &RenamedFile::old_path),
    json::field("new_path", &RenamedFile::new_path),
    json::field("space_id", &RenamedFile::space_id),
};

}  // namespace quorva::spaces
