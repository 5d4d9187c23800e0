// Accounts and sign-in by email and password.
#include "service/accounts/calls.h"
#include "service/accounts/room.h"

namespace quorva::service {
namespace {

// The body of a sign-up. The record marks only the two names as defaulted, so they are what a body
// may lack. Nothing is checked here.
struct NewAccount {
  std::string email;
  std::string password;
  std::string first_name;
  std::string last_name;
  static const json::Record record;
};

struct Credentials {
  std::string email;
  std::string password;
  static const json::Record record;
};

// The body of two calls, refresh and logout, so a change to its key changes both.
struct RefreshToken {
  std::string refresh_token;
  static const json::Record record;
};

// What a person sees of their own account. It has the same four fields as Account, which holds no
// password hash either.
struct Profile {
  std::string id;
  std::string email;
  std::string first_name;
  std::string last_name;
  static const json::Record record;
};

// Read from the request and sent back as the reply. An empty optional means "not given" in the
// first and "never chosen" in the second.
struct Preferences {
  std::optional<bool> marketing_email;
  std::optional<bool> product_announcements;
  static const json::Record record;
};

struct DeletionRequest {
  std::string confirm;
  static const json::Record record;
};

// Optional, so that a name left out, which stays as it is, differs from an empty one, which clears
// it.
struct NewNames {
  std::optional<std::string> first_name;
  std::optional<std::string> last_name;
  static const json::Record record;
};

// The strings in these records are the keys of the JSON. A member can be renamed freely, but
// another string changes what clients have to send or expect.
const json::Record NewAccount::record{
    "NewAccount",
    json::field("email", &NewAccount::email),
    json::field("password", &NewAccount::password),
    json::field("first_name", &NewAccount::first_name).defaulted(),
    json::field("last_name", &NewAccount::last_name).defaulted(),
};
const json::Record Credentials::record{
    "Credentials",
    json::field("email", &Credentials::email),
    json::field("password", &Credentials::password),
};
const json::Record RefreshToken::record{
    "RefreshToken",
    json::field("refresh_token", &RefreshToken::refresh_token),
};
const json::Record Profile::record{
    "Profile",
    json::field("id", &Profile::id),
    json::field("email", &Profile::email),
    json::field("first_name", &Profile::first_name),
    json::field("last_name", &Profile::last_name),
};
const json::Record NewNames::record{
    "NewNames",
    json::field("first_name", &NewNames::first_name),
    json::field("last_name", &NewNames::last_name),
};

const json::Record Preferences::record{
    "Preferences",
    json::field("marketing_email", &Preferences::marketing_email),
    json::field("product_announcements", &Preferences::product_announcements),
};
const json::Record DeletionRequest::record{
    "DeletionRequest",
    json::field("confirm", &DeletionRequest::confirm),
};

// NULL in either column means that the person has not chosen yet, which is not the same as 0. The
// row goes when its account goes.
constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS preferences (
    account TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    marketing_email INTEGER,
    product_announcements INTEGER
  );
)";

// What is not given stays as it is.
Preferences change_preferences(const Connection& db, const std::string& account, const Preferences& given) {
  // One statement inserts or updates, so a row always comes back and the result can be
  // dereferenced. `excluded` is what was given, the bare column what is stored. With (1, 0) stored
  // and only announcements given as true, (NULL, 1) comes in and (1, 1) is stored and returned.
  return *db.first(
      "INSERT INTO preferences (account, marketing_email, product_announcements) VALUES (?, ?, ?) "
      "ON CONFLICT (account) DO UPDATE SET "
      "marketing_email = coalesce(excluded.marketing_email, marketing_email), "
      "product_announcements = coalesce(excluded.product_announcements, product_announcements) "
      "RETURNING marketing_email, product_announcements",
      [](const Row& row) {
        // Keeps NULL apart from 0: NULL becomes nullopt, 0 false, any other number true.
        const auto choice = [&](int column) {
          const auto stored = row.maybe_integer(column);
          return stored ? std::optional(*stored != 0) : std::nullopt;
        };
        return Preferences{choice(0), choice(1)};
      },
      account, given.marketing_email, given.product_announcements);
}

Reply profile_reply(const Account& account) {
  return json_reply(Profile{account.id, account.email, account.first_name, account.last_name});
}

}  // namespace

// The handlers keep a reference to `office`, so it has to outlive the server's use of them. The
// table is made before any call that needs it is added.
void add_account_calls(Server& server, Office& office) {
  Connection(office.database).batch(kTables);
  // The same answer for everybody. It does not look at the request, so it tells nothing about
  // whether an address has an account.
  server.post("/api/v2/auth/resolve/",
              [](const Request&) { return Reply{.body = R"({"auth_method":"password"})"}; });
  // Slow, as the password is hashed. A new account is signed in at once: what sign_up returns goes
  // straight into sign_ins.start, and a Refusal from it means that no sign-in begins.
  server.post_slow("/api/v2/auth/register/", [&](const Request& request) {
    const auto wanted = request.read<NewAccount>();
    return json_reply(office.sign_ins.start(
        office.sign_up(request, wanted.email, wanted.password, wanted.first_name, wanted.last_name)));
  });
  server.post_slow("/api/v2/auth/login/", [&](const Request& request) {
    const auto given = request.read<Credentials>();
    return json_reply(office.sign_ins.start(office.check_password(request, given.email, given.password)));
  });
  server.post("/api/v2/auth/refresh/", [&](const Request& request) {
    return json_reply(
        office.sign_ins.renew(request.read<RefreshToken>().refresh_token, request.header("x-device-id")));
  });
  // The refresh token alone says which sign-in ends. The caller is not looked up.
  server.post("/api/v2/auth/logout/", [&](const Request& request) {
    office.sign_ins.end(request.read<RefreshToken>().refresh_token);
    return Reply{.body = R"({"status":"signed_out"})"};
  });

  // A coroutine does not keep alive what its reference parameters refer to. So everything that is
  // needed from `request` is read before the first co_await, and `id` is a copy.
  server.remove_in_steps("/api/v2/auth/account/", [&](const Request& request) -> Steps<> {
    const std::string id = office.caller(request).id;
    if (request.read<DeletionRequest>().confirm != "DELETE") {
      throw Refusal(400, "An account is deleted only when that is confirmed.");
    }
    // The room goes first and the account last. If clearing fails, the account is still there, and
    // the person can sign in and ask again.
    co_await clear_room(*office.database, id);
    office.accounts.remove(id);
    co_return Reply{.body = R"({"status":"deleted"})"};
  });

  server.get("/api/v2/users/me",
             [&](const Request& request) { return profile_reply(office.caller(request)); });
  // Names that are not given reach rename as nullopt and stay. The account is then read again, so
  // that the reply shows the names as stored, trimmed and with the untouched one included.
  server.patch("/api/v2/users/me", [&](const Request& request) {
    const std::string id = office.caller(request).id;
    const auto names = request.read<NewNames>();
    office.accounts.rename(id, names.first_name, names.last_name);
    return profile_reply(office.accounts.find(id).value());
  });
  server.post("/api/v2/users/me/preferences", [&](const Request& request) {
    const std::string id = office.caller(request).id;
    return json_reply(change_preferences(office.database, id, request.read<Preferences>()));
  });
}

}  // namespace quorva::service
