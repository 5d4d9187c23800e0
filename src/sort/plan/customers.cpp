/*
 * Tells whose folder a destination is, and whether a document's text speaks for another customer
 * instead. know files each customer under the words by which a text may mean them, and mistaken
 * looks up the words of the evidence there, so the folders have to be made known before the
 * question is asked. A customer whose own name is in the evidence is not mistaken. Otherwise it
 * takes another known customer, or a phrase like "prepared for" with a party that shares no word
 * with this one. Names and texts are both compared as name_words gives them.
 */
#include "sort/plan/customers.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <set>
#include <utility>

#include "base/patterns.h"
#include "base/text.h"
#include "documents/places/countries.h"

namespace quorva {
namespace {

using Words = std::vector<std::string>;

// A folder with one folder for each customer or partner: "02 - Customers".
constinit const FixedPattern kCollection(
    R"((?i)^(?:\d+\s*[-_.]\s*)?(?:customers?|clients?(?: and opportunities)?|client work|customer work|partners?|channel partners?(?: and distributors)?|distributors?)$)");

// A folder for what fits nowhere: "Other", "General Files".
constinit const FixedPattern kCatchAll(
    R"((?i)^(?:other|unknown|unclassified|uncategorized|general|all|review)(?:\b|$))");

// The user asks to sort by organisation. "My partner and I" is none.
constinit const FixedPattern kOrganisations(
    R"((?i)customers?|clients?|\bpartners\b|\b(?:by|per|each|every|business|channel) partner\b|organi[sz]ations?|departments?)");

// Not "Urkunde".
constinit const FixedPattern kClients(
    R"((?i)clients?|customers?|\bkund(?:e|in)|mandant|고객|거래처|의뢰인|[客顾顧][户戶客]|委托人|委託人)");

// Whom a document was written for; the name is in the first bracket.
constinit const FixedPattern kPreparedFor(
    R"((?i)(?:prepared for|(?:project plan|proposal|quote|invoice|statement of work|request|rfi(?: technical responses)?|rfq|tender)\s+(?:prepared\s+)?(?:from|for))\s+([^\n.;]{2,160}))");
// "A new pit", "March" and "the second quarter" are nobody.
constinit const FixedPattern kSomebody(R"(^(?:[Tt]he )?\p{Lu})");
// The word has to end there, so "Marchetti" and "Mayer" are still somebody.
constinit const FixedPattern kNobody(
    R"((?i)^(?:the )?(?:an?|my|our|your|(?:jan|febr)uary|march|april|may|june|july|august|(?:septem|octo|novem|decem)ber|jan|feb|mar|apr|jun|jul|aug|sept?|oct|nov|dec)\b)");

// Where "clientInvoices" becomes two words: between the two brackets.
constinit const FixedPattern kCamelCase(R"(([a-z])([A-Z])(?=\p{L}))");

// clang-format off
constexpr std::string_view kRegions[] = {
    "australia", "new zealand", "papua new guinea", "singapore", "malaysia", "fiji", "vanuatu", "thailand",
    "indonesia", "philippines", "myanmar", "sri lanka", "macau", "hong kong", "south africa",
    "united kingdom", "united states", "canada", "apac", "anz", "anz apac", "emea", "europe", "asia",
    "america", "africa", "india", "china", "japan", "germany", "france", "italy", "netherlands", "usa",
    "uk", "png",
};

// They tell what kind of company it is, not which.
constexpr std::string_view kCompanyForms[] = {
    "pty", "ltd", "inc", "llc", "nsw", "png", "corp", "limited", "corporation", "gmbh", "ag", "kg", "sa",
    "sarl", "bv", "and", "und", "et", "y",
};

// Below the customers, these are folders for all of them: "Clients/Invoices".
constexpr std::string_view kKinds[] = {
    "invoices", "contracts", "agreements", "letters", "correspondence", "emails", "documents", "docs", "files",
    "people", "staff", "projects", "proposals", "quotes", "offers", "orders", "reports", "taxes", "receipts",
    "statements", "payments", "presentations", "templates", "meetings", "minutes", "forms", "notes", "photos",
    "images", "archive", "misc", "active", "inactive", "current", "former", "new", "old",
    "rechnungen", "vertrage", "briefe", "dokumente", "unterlagen", "angebote", "berichte", "projekte",
    "facturas", "contratos", "documentos", "factures", "contrats", "courriers",
};
// clang-format on

template <size_t count>
bool is_in(const std::string_view (&list)[count], std::string_view word) {
  // The comparison is exact. Entries have to be written as name_words gives them, in lower case
  // and without accents: "vertrage".
  return std::ranges::find(list, word) != std::end(list);
}

std::string join(const Words& words, std::string_view between) {
  return fmt::format("{}", fmt::join(words, between));
}

bool is_region(std::string_view folder) {
  // Joined by single spaces, the words of "HongKong" meet the entry "hong kong".
  return is_in(kRegions, join(name_words(folder), " ")) || is_country_name(folder);
}

// "HR" is a department more often than Croatia.
bool is_region_in_full(std::string_view folder) {
  // So "UK/Kestrel" gives no customer, while in "Clients/UK/Kestrel" the folder "UK" is still
  // skipped as a region.
  return folder.size() > 2 && is_region(folder);
}

bool is_kind_or_year(std::string_view folder) {
  // Every word has to be of these sorts: "Old Invoices 2024" is no customer, but "Kestrel
  // Invoices" may be one. A name without any words passes as well, and so is never taken for a
  // customer.
  return std::ranges::all_of(name_words(folder), [](const std::string& word) {
    return is_in(kKinds, word) || is_in(kCompanyForms, word) ||
           word.find_first_not_of("0123456789") == std::string::npos;
  });
}

Words telling_words(std::string_view name) {
  Words words = name_words(name);
  // "Kestrel Mining Pty Ltd" keeps "kestrel" and "mining". A name of company forms alone ends up
  // empty, which know and name_in_text have to check, since a test of all its words would pass.
  std::erase_if(words, [](const std::string& word) { return is_in(kCompanyForms, word); });
  return words;
}

std::string initials_of(std::string_view name) {
  std::string initials;
  for (const std::string& word : name_words(name)) initials += first_characters(word, 1);
  // Two initials would be found in nearly any text: "International Trade" gives "it". Company
  // forms count here, unlike in telling_words.
  return initials.size() > 2 ? initials : "";
}

bool is_part(const Words& words, const Words& all) {
  // An empty list is part of any other.
  return std::ranges::all_of(words,
                             [&](const auto& word) { return std::ranges::find(all, word) != all.end(); });
}

}  // namespace

Customers::Customers(std::string_view prompt) : look_for_region_(kOrganisations->matches(prompt)) {}

void Customers::know(std::string_view folder) {
  const auto customer = customer_folder_of_destination(folder, look_for_region_);
  if (!customer) return;
  const Words name = telling_words(*customer);
  if (name.empty()) return;
  const auto add = [&](const std::string& word, const Words& needed) {
    std::vector<Known>& known = known_[word];
    // Many rows go to the same customer, so a name is listed only once under a word.
    if (std::ranges::find(known, name, &Known::name) == known.end()) known.push_back({name, needed});
  };
  // The first word alone doesn't mean the customer. For "Kestrel Mining", "mining" has to stand in
  // the text as well as "kestrel".
  add(name[0], name);
  // Written as one word, "kestrelmining", the name needs nothing beside it, and neither do its
  // initials.
  add(join(name, ""), {});
  if (const std::string initials = initials_of(*customer); !initials.empty()) add(initials, {});
}

std::optional<std::string> Customers::mistaken(std::string_view folder, std::string_view evidence) const {
  std::optional<std::string> customer = customer_folder_of_destination(folder, look_for_region_);
  // The customer's own name settles it, even when the text names others too, as a letter between
  // two customers does.
  if (!customer || name_in_text(*customer, evidence)) return std::nullopt;
  if (!names_another(telling_words(*customer), evidence)) return std::nullopt;
  return customer;
}

bool Customers::names_another(const Words& customer, std::string_view evidence) const {
  // Two folders may have become one: "Kestrel" and "Kestrel Mining" are the same.
  const auto is_other = [&](const Words& name) {
    // It is the same customer when either name holds all the words of the other.
    return !is_part(name, customer) && !is_part(customer, name);
  };
  const Words text = name_words(evidence);
  const std::set<std::string_view> words(text.begin(), text.end());
  // The words of the text are looked up, not the customers one by one, so the work grows with the
  // text rather than with the number of known folders.
  for (const std::string_view word : words) {
    const auto found = known_.find(word);
    if (found == known_.end()) continue;
    for (const Known& known : found->second) {
      const bool is_named =
          std::ranges::all_of(known.needed, [&](const auto& needed) { return words.contains(needed); });
      if (is_named && is_other(known.name)) return true;
    }
  }

  // The pattern wants white space between its words, where a file name such as
  // "Proposal_for_Kestrel.pdf" has underscores.
  const std::string plain = replace_each(evidence, '_', ' ');
  return std::ranges::any_of(kPreparedFor->find_all(plain), [&](const PatternMatch& match) {
    // The bracket takes whatever follows, so "invoice for repairs" has to be dropped here for want
    // of a capital letter.
    if (!kSomebody->matches(match.groups[1]) || kNobody->matches(match.groups[1])) return false;
    const Words party = telling_words(match.groups[1]);
    // One shared word is enough to take the party for this customer. The bracket may hold up to
    // 160 characters and run on past the name, so equality would be too much to ask.
    return std::ranges::none_of(customer, [&](const auto& word) { return is_part({word}, party); });
  });
}

bool speaks_of_clients(std::string_view text) {
  return kClients->matches(text);
}

std::optional<std::string> customer_folder_of_destination(std::string_view folder, bool look_for_region) {
  const std::string path = replace_each(folder, '\\', '/');
  const std::vector<std::string_view> names = split(path, '/');
  auto above =
      std::ranges::find_if(names, [](std::string_view name) { return kCollection->matches(trim(name)); });
  // A region starts the search only when no folder in the path is a collection, so
  // "Australia/Clients/Kestrel" still begins at "Clients".
  if (above == names.end() && look_for_region) above = std::ranges::find_if(names, is_region_in_full);
  if (above == names.end()) return std::nullopt;

  // For "Clients/Australia/Kestrel/2024" the search starts behind "Clients", skips "Australia" and
  // stops at "Kestrel". When the collection is the last folder, it starts at the end and finds
  // nothing.
  const auto customer = std::find_if_not(above + 1, names.end(), is_region);
  // Only the first name that is no region is judged. "Clients/2024/Kestrel" gives nothing rather
  // than "Kestrel".
  if (customer == names.end() || is_kind_or_year(*customer) || kCatchAll->matches(*customer)) {
    return std::nullopt;
  }
  // The names are views into `path`, which ends with this call, so the customer is copied.
  return std::string(*customer);
}

bool name_in_text(std::string_view name, std::string_view text) {
  const Words telling = telling_words(name);
  const Words words = name_words(text);
  const std::set<std::string_view> known(words.begin(), words.end());
  // Without this check, a name with no telling words would be found in every text.
  if (telling.empty() || known.empty()) return false;
  const auto is_known = [&](const std::string& word) { return known.contains(word); };
  return std::ranges::all_of(telling, is_known) || is_known(join(telling, "")) || is_known(initials_of(name));
}

std::vector<std::string> name_words(std::string_view text) {
  // This has to come before the change to lower case, as the capital letter is the only sign of
  // the boundary. A letter must follow it, so "PlanB" stays one word.
  const std::string apart = kCamelCase->replace_all(text, [](const PatternMatch& boundary) {
    return fmt::format("{} {}", boundary.groups[1], boundary.groups[2]);
  });
  const std::string plain = to_lower(without_accents(apart));
  const std::vector<std::string_view> found = words(plain);
  // The words found are views into `plain`, so they are copied into strings of their own.
  return {found.begin(), found.end()};
}

}  // namespace quorva
