#include "service/integrations/zotero/filing.h"

#include <algorithm>

namespace quorva::service::integrations {
namespace {

using Value = json::Value;
using Object = Value::Object;
using Array = Value::Array;

constexpr int kNew = 0;  // The version that says: only if there is none with this key.

Value collection_of(const PlannedPaper& paper, const std::string& root) {
  return Object{{"key", paper.collection_key},
                {"version", kNew},
                {"name", paper.collection},
                {"parentCollection", root.empty() ? Value(false) : Value(root)}};
}

Array list_of(const std::set<std::string>& keys) {
  return {keys.begin(), keys.end()};
}

Value item_of(const PlannedPaper& paper, const std::set<std::string>& collections) {
  Array creators;
  for (const Creator& creator : paper.citation.creators) {
    creators.emplace_back(Object{
        {"creatorType", "author"}, {"firstName", creator.first_name}, {"lastName", creator.last_name}});
  }
  return Object{{"key", paper.item_key},           {"version", kNew},
                {"itemType", "journalArticle"},    {"title", paper.citation.title},
                {"creators", std::move(creators)}, {"date", paper.citation.date},
                {"DOI", paper.citation.doi},       {"collections", list_of(collections)}};
}

Value attachment_of(const PlannedPaper& paper) {
  return Object{{"key", paper.attachment_key},  {"version", kNew},
                {"itemType", "attachment"},     {"linkMode", "linked_file"},
                {"parentItem", paper.item_key}, {"title", paper.file},
                {"path", paper.local_path},     {"contentType", "application/pdf"}};
}

// Answers the keys of all collections that papers can go into. One that was made under a planned name since
// the preview is used in place of a second.
std::set<std::string> make_collections(Library& library, PaperPlan& plan) {
  const std::vector<Collection> present = library.collections();
  std::set<std::string> usable{""};
  for (const Collection& collection : present) usable.insert(collection.key);
  if (!usable.contains(plan.root_key)) {
    throw Refusal::as_error(404, refusals::kCollectionGone);
  }
  std::set<std::string> wanted;
  Array missing;
  for (PlannedPaper& paper : plan.items) {
    if (!paper.is_collection_new || usable.contains(paper.collection_key)) continue;
    const auto twin = std::ranges::find_if(present, [&](const Collection& collection) {
      return collection.parent == plan.root_key && collection.name == paper.collection;
    });
    if (twin != present.end()) {
      paper.collection_key = twin->key;
    } else if (wanted.insert(paper.collection_key).second) {
      missing.push_back(collection_of(paper, plan.root_key));
    }
  }
  usable.merge(library.create("collections", missing));
  return usable;
}

// Answers the keys of all items that are there afterwards. One that the library had before keeps what it has,
// and comes into the planned collections, too.
std::set<std::string> make_items(Library& library, const PaperPlan& plan,
                                 const std::set<std::string>& usable) {
  std::vector<std::string> keys;
  std::map<std::string, std::set<std::string>> planned;  // The collections of each item.
  for (const PlannedPaper& paper : plan.items) {
    if (!usable.contains(paper.collection_key)) continue;
    keys.push_back(paper.item_key);
    auto& collections = planned[paper.item_key];
    if (!paper.collection_key.empty()) collections.insert(paper.collection_key);
  }
  std::set<std::string> there;
  Array missing;
  const Items present = library.find_items(keys);
  for (const PlannedPaper& paper : plan.items) {
    const auto collections = planned.extract(paper.item_key);
    if (collections.empty()) continue;
    const auto own = present.find(paper.item_key);
    if (own == present.end()) {
      missing.push_back(item_of(paper, collections.mapped()));
      continue;
    }
    there.insert(own->first);
    std::set<std::string> all = own->second.collections;
    all.insert(collections.mapped().begin(), collections.mapped().end());
    if (all != own->second.collections) {
      missing.push_back(
          Object{{"key", own->first}, {"version", own->second.version}, {"collections", list_of(all)}});
    }
  }
  there.merge(library.create("items", missing));
  return there;
}

}  // namespace

size_t file_papers(Library& library, PaperPlan plan) {
  const std::set<std::string> collections = make_collections(library, plan);
  const std::set<std::string> parents = make_items(library, plan, collections);
  Array attachments;
  for (const PlannedPaper& paper : plan.items) {
    if (parents.contains(paper.item_key)) attachments.push_back(attachment_of(paper));
  }
  return library.create("items", attachments).size();
}

}  // namespace quorva::service::integrations
