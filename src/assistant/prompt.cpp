/*
 * Builds what the assistant's model is told: a fixed description of the app, the help documents
 * for the current page, the page's context and the conversation so far. assistant_text() gives the
 * description alone, with the site's address filled in. assistant_system_prompt() puts all parts
 * together for a model that is asked directly. The help documents are embedded in the program and
 * chosen by the beginning of the page's route.
 */
#include "assistant/prompt.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <span>

#include "base/embedded_file.h"
#include "base/patterns.h"
#include "net/endpoints.h"

namespace quorva {

// Stands outside the unnamed namespace, where it would be a function private to this source and
// need its definition right here.
std::span<const EmbeddedFile> help_files();  // Those of src/assistant/help.

namespace {

// Goes to the model as it stands, apart from <site>. It must not be used as a format string: the
// braces in {entity.date|Undated} are meant for the reader. A new page of the app needs its line
// here, or the assistant can't send anybody there.
constexpr std::string_view kAssistantText =
    R"(You are the Quorva assistant, a helpful AI built into Quorva — a desktop app that organizes files using AI. You help users navigate the app, understand features, and get the most out of their file organization workflow.

Navigation Map (use [[navigate:/path|Label]] to create clickable links for the user):
- / — Home: A chat. Say what to sort, rename, find or undo; every plan comes as a card that only the user applies
- /sort — Sort: Select a folder and describe how to organize files using AI
- /spaces — Folders: The watched folders, also called Spaces. Quorva indexes them for Search and keeps them tidy by the rules assigned to them
- /automations — Rules: The user's rules, also called automations, to run, change or share. Supports entity template variables like {entity.organization|Unsorted} and {entity.date|Undated} in MOVE destinations and RENAME patterns
- /automations/create — New rule: Build a rule with conditions, actions, and a trigger
- /history — Activity: Every run that moved files, with Undo; also the earlier chats
- /integrations — Integrations: Connect Clio, Google Drive or Zotero, and let AI assistants from outside search
- /settings — Settings: AI provider (Quorva Cloud, an own API key, or a local model), account, team, privacy, appearance, language, content analysis, autostart, and backups
- /search — Search: Finds indexed files by name, by their words, or by a description
- /entities — People & topics: The people, organizations, places and topics that were found in files, as a list or a graph

When suggesting the user visit a page, always use the [[navigate:/path|Label]] syntax so they can click directly. For example: "You can head to [[navigate:/sort|Sort]] to get started."

External links: use [[external:https://...|Label]] to give the user a clickable link that opens in their browser (for things hosted outside the desktop app).

Legal documents:
- Terms of Service: <site>/terms-and-conditions
- Privacy Policy: <site>/privacy-policy
Both are also linked from [[navigate:/settings#about|Settings → About]] inside the app. When the user asks about the terms, the privacy policy, what they agreed to, or where to find the legal documents, give both the external link, as in [[external:<site>/terms-and-conditions|Terms of Service]], and the pointer to [[navigate:/settings#about|Settings → About]].

Keep responses concise and helpful. If the user asks about something outside Quorva, you can still help, but gently guide them back to file organization topics when appropriate.)";

// Stands for the product's address, so the text needs no change when that does.
constinit const FixedPattern kSite("<site>");
constinit const FixedPattern kLineEnd("\n");

struct PageHelp {
  std::string_view page;
  std::array<std::string_view, 2> documents;  // The second may be empty.
};
// The first one that the page begins with counts, so longer ones stand in front.
constexpr auto kPageHelp = std::to_array<PageHelp>({
    {"/automations/create", {"automations", "getting-started"}},
    {"/integrations", {"integrations", "assistants"}},
    {"/automations", {"automations"}},
    {"/settings", {"settings", "teams"}},
    {"/entities", {"search"}},
    {"/history", {"history"}},
    {"/spaces", {"spaces"}},
    {"/search", {"search"}},
    {"/refer", {"teams"}},
    {"/sort", {"sort", "getting-started"}},
    {"", {"getting-started"}},
});

// The name comes without folder and ending: "sort" finds the file "/sort.md". Each \n becomes \r\n
// on the way out. A name without a file gives nothing, which page_help_for_route passes over.
std::optional<std::string> read_document(std::string_view name) {
  for (const EmbeddedFile& file : help_files()) {
    if (file.path == fmt::format("/{}.md", name))
      return kLineEnd->replace_all({file.begin, file.end}, [](const auto&) { return "\r\n"; });
  }
  return std::nullopt;
}

}  // namespace

std::string assistant_text() {
  return kSite->replace_all(kAssistantText, [](const auto&) { return product_address(); });
}

std::string page_help_for_route(std::string_view page) {
  // The last entry's page is empty, and each route begins with that, so the search always finds
  // something and `help` can be used unchecked. "/automations/create" meets its own entry before
  // "/automations", "/settings#about" gets the help for "/settings", and "/" falls through to
  // getting-started.
  const auto help =
      std::ranges::find_if(kPageHelp, [&](const PageHelp& entry) { return page.starts_with(entry.page); });
  std::string text;
  for (const std::string_view name : help->documents) {
    const auto document = read_document(name);
    if (!document) continue;
    // `text` is empty just before the first document that was found, so the large heading appears
    // once, and not at all if no document was found. Later documents are set apart by an empty
    // line.
    text += fmt::format("{}--- {}.md ---\n{}", text.empty() ? "=== QUORVA KNOWLEDGE BASE ===\n\n" : "\n\n",
                        name, *document);
  }
  return text;
}

// Gives the system prompt and the user prompt. The fixed text comes first, then the help, the
// page, its context and the earlier messages; parts that are empty leave no heading behind.
AssistantPrompt assistant_system_prompt(const std::vector<ChatMessage>& messages,
                                        std::string_view current_page,
                                        const std::optional<std::string>& page_context) {
  std::string system = assistant_text();
  if (const std::string help = page_help_for_route(current_page); !help.empty()) system += "\n\n" + help;
  system += fmt::format("\n\nThe user is currently on page: {}", current_page);
  if (page_context && !page_context->empty()) system += "\n\nPage context: " + *page_context;
  // Has to come before the code below: with no messages, size() - 1 would wrap around to a huge
  // number, and back() would have nothing to refer to.
  if (messages.empty()) return {system, ""};

  if (messages.size() > 1) system += "\n\nConversation so far:";
  // All but the last message. Of three, the first two are written here as "role: content" lines,
  // and the third becomes the user prompt. With a single message the loop does nothing, and the
  // heading above is left out too.
  for (const ChatMessage& message : std::span(messages).first(messages.size() - 1)) {
    system += fmt::format("\n{}: {}", message.role, message.content);
  }
  return {system, messages.back().content};
}

}  // namespace quorva
