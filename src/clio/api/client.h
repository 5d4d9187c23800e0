// A series of requests to Clio's API, all on behalf of the account that was connected at its beginning.
//
//   Client clio(keeper, run);
//   const auto page = clio.get<MatterPage>("/api/v4/matters.json?fields=id");
//
// A token that Clio refuses is renewed once, and its rate limit is waited out. Nothing else is sent twice.
// Requests throw ClioError, or Stopped. For one thread.
#pragma once

#include <string>

#include "clio/api/keeper.h"
#include "clio/api/requests.h"
#include "json/value.h"

namespace quorva::clio {

class Client {
 public:
  Client(Keeper& keeper,
         Run run);  // Throws Error when no account is connected, or its token can't be renewed.

  const ClioAuth& auth() const { return auth_; }
  const Run& run() const { return run_; }

  void stay_fresh();  // For a long series, which may outlive its token or its connection.

  template <class Record>
  Record get(const std::string& path) {
    return read_clio_reply<Record>(send_clio_request({.url = path}));
  }

  // Sends {"data": ...} with "POST" or "PATCH".
  template <class Record>
  Record write(std::string method, const std::string& path, json::Value::Object data) {
    return read_clio_reply<Record>(send_clio_request(with_data(std::move(method), path, std::move(data))));
  }

 private:
  static HttpRequest with_data(std::string method, const std::string& path, json::Value::Object data);
  Reply send_clio_request(HttpRequest request);
  Reply send_with_token(HttpRequest request) const;

  Keeper& keeper_;
  const Run run_;
  ClioAuth auth_;
};

}  // namespace quorva::clio
