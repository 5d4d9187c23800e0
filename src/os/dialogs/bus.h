// A D-Bus connection of our own, through GIO. Its shared connection would end the process when the bus goes,
// and libatspi does so when there is none.
#pragma once

#include <gio/gio.h>

#include <memory>
#include <string>

#include "base/task.h"

namespace quorva::dialogs {

using Variant = std::unique_ptr<GVariant, decltype(&g_variant_unref)>;

// An object on the bus.
struct Address {
  std::string owner;
  std::string path;

  auto operator<=>(const Address&) const = default;
};

// Any thread may call. Every wait ends when the run is stopped, and every failure is an Error.
class Bus {
 public:
  // The bus of the desktop's accessibility (AT-SPI). The session bus tells where it is.
  static std::unique_ptr<Bus> for_accessibility(const Run& run);

  Bus(const std::string& address, const Run& run);

  // `answer` is the GVariant type that the reply must have.
  Variant call(const Address& object, const char* interface, const char* method, GVariant* arguments,
               const char* answer, const Run& run) const;
  Variant property(const Address& object, const char* interface, const char* name, const char* type,
                   const Run& run) const;

  void ask_for_signals(const char* match_rule, const Run& run) const;
  pid_t process_of(const std::string& owner, const Run& run) const;

  GDBusConnection* connection() const { return connection_.get(); }

 private:
  std::unique_ptr<GDBusConnection, decltype(&g_object_unref)> connection_{nullptr, g_object_unref};
};

}  // namespace quorva::dialogs
