/*
 * Tests the pages that are built into the program and the choice of their language. The first two
 * tests go through the embedded .html files: each place for a text must have one in English, and
 * no words may stand in the page itself. The others fill a page in from a small German catalogue
 * and ask a Request for its language.
 */
#include "service/http/page.h"

#include <gmock/gmock.h>

#include "base/patterns.h"
#include "pages/embedded_files.h"

namespace quorva::service {
namespace {

using testing::HasSubstr;
using testing::Not;

TEST(Page, HasATextForEachPlaceInIt) {
  // The group holds the key alone: "{{text service.connect.title}}" gives "service.connect.title".
  const Pattern place(R"(\{\{(?:text|plain) (.+?)\}\})");
  size_t places = 0;
  for (const EmbeddedFile& file : embedded_files()) {
    if (!file.path.ends_with(".html")) continue;
    for (const PatternMatch& found : place.find_all(std::string_view(file.begin, file.end))) {
      EXPECT_NO_THROW(page_text(Language::english(), found.groups[1])) << file.path;
      ++places;
    }
  }
  // Without this the test would also pass if the pattern or the file ending matched nothing.
  EXPECT_GT(places, 0u);
}

// Names, commands and addresses are the same in every language.
TEST(Page, SaysNothingInItsOwnWords) {
  // Takes out what may stand in a page, so that a letter left over is an untranslated word:
  // "<h1>{{text a}}</h1>" leaves nothing, "<h1>Hello</h1>" leaves "Hello". With (?s) a pre block
  // may run over several lines.
  const Pattern no_words(
      R"((?s)<pre.*?</pre>|<(?!title)[^>]*>|</?title>|\{\{.*?\}\}|Quorva( Cloud)?|Ollama, LM Studio|OpenAI, )"
      "Anthropic, OpenRouter");
  // Words inside a tag go unseen above, because whole tags are taken out there. An empty value
  // such as alt="" passes, as the pattern needs at least one character.
  const Pattern word_in_tag(
      R"re((?:aria-label|title|placeholder|data-asks|alt)="(?!\{\{plain|ann@example)[^"]+")re");
  for (const EmbeddedFile& file : embedded_files()) {
    if (!file.path.ends_with(".html")) continue;
    const std::string_view page(file.begin, file.end);
    const std::string rest = no_words.replace_all(page, [](const PatternMatch&) { return ""; });
    EXPECT_FALSE(Pattern(R"(\p{L})").matches(rest)) << file.path << rest;
    EXPECT_FALSE(word_in_tag.matches(page)) << file.path;
  }
}

TEST(Page, SpeaksTheLanguageAndLeavesTheRestInEnglish) {
  // Only two texts are given, so the Decline button has to fall back to English.
  const Language german("de", R"json({
    "service.connect.question": "**{name}** mit {email} verbinden? [Mehr](/terms-and-conditions)",
    "service.connect.title": "{name} verbinden?"})json");
  // The name carries a tag, a placeholder and bold marks. All three must come out as plain text:
  // escaped, not filled in with the email, and not read as formatting.
  const std::string page =
      page_reply(german, "confirm_connection", {{"name", "<i>{email}**"}, {"email", "a\"b"}}).body;
  EXPECT_THAT(page, HasSubstr(R"(<html lang="de">)"));
  EXPECT_THAT(page, HasSubstr("<title>&lt;i&gt;{email}** verbinden? - Quorva</title>"));
  EXPECT_THAT(page, HasSubstr("<h1><strong><bdi>&lt;i&gt;{email}**</bdi></strong> mit <bdi>a&quot;b</bdi> "
                              R"(verbinden? <a href="/terms-and-conditions" target="_blank">Mehr</a></h1>)"));
  EXPECT_THAT(page, HasSubstr(">Decline</button>"));
  EXPECT_THAT(page, Not(HasSubstr("{{")));
}

TEST(Request, AsksForOneOfTheSevenLanguages) {
  struct Case {
    const char *lang, *cookie, *accepted, *language;
  };
  for (const Case& given : {
           // The query goes before the cookie, and the cookie before the header. An unknown
           // language counts as not given, so "pt" falls through to "ko". In the header the weight
           // decides, not the place: pt-BR is not on offer, so de-AT at 0.8 beats zh-TW at 0.5 and
           // en at 0.3. A weight of 0 rules a language out.
           Case{"de", "quorva_language=fr", "ko", "de"},
           Case{"", "other=1; quorva_language=fr", "ko", "fr"},
           Case{"pt", "", "ko", "ko"},
           Case{"\"><script>", "quorva_language=../de", "", "en"},
           Case{"", "", "en;q=0.3, pt-BR, de-AT;q=0.8, zh-TW;q=0.5", "de"},
           Case{"", "", "pt, *;q=0.1", "en"},
           Case{"", "", ";;q=,,de;q=0", "en"},
       }) {
    Request request;
    request.query["lang"] = given.lang;
    request.headers["cookie"] = given.cookie;
    request.headers["accept-language"] = given.accepted;
    EXPECT_EQ(request.language().code(), given.language) << given.lang << " " << given.accepted;
  }
}

}  // namespace
}  // namespace quorva::service
