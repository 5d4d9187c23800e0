// The web service of this computer, one for each data folder. Quorva starts it, starts it again when it dies,
// and leaves it running a while at its own end.
//
// Its folder is "service" in the data folder. There the service holds "service.lock" as long as it lives,
// which also names its port; every Quorva that uses it shares "quorva.lock".
#pragma once

#include <filesystem>
#include <memory>
#include <string>

namespace quorva {

class OwnService {
 public:
  // When this returns, the whole program knows the address, and whoever calls it is answered as soon as the
  // service stands. Throws Error.
  OwnService(const std::filesystem::path& data_folder, std::filesystem::path program);
  ~OwnService();

  // From now on pages of this address ("http://127.0.0.1:8000") may call the service, until Quorva starts
  // anew.
  void allow_pages(const std::string& address);

 private:
  struct Keeper;
  std::shared_ptr<Keeper> keeper_;  // Shared with the thread that waits for the service to die.
};

// Nothing when another service is to be used, or when this one cannot be had: sorting needs none.
std::unique_ptr<OwnService> start_own_service();

// The page on which the person chooses a new password. There is no email that could prove who they are;
// instead the address holds a code for one use, which only this user's Quorva can leave in the service's
// folder.
std::string password_reset_url();

}  // namespace quorva
