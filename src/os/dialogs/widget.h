// A part of another program's window, as the accessibility bus (AT-SPI) shows it. Nothing is remembered: each
// question is a call to that program, and throws Error when it is gone or frozen.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "os/dialogs/bus.h"

namespace quorva::dialogs {

// By the protocol's numbers.
enum class Role : uint32_t { kFileChooser = 19, kTable = 55, kText = 61, kTreeTable = 66, kListBox = 98 };

class Widget {
 public:
  Widget(const Bus& bus, Address address, Run run)
      : bus_(&bus), address_(std::move(address)), run_(std::move(run)) {}

  const Address& address() const { return address_; }

  Role role() const;
  std::string name() const;  // Of a window, its title.
  bool is_showing() const;
  bool has_label() const;
  std::vector<Widget> children() const;

  bool do_action(std::string_view name) const;  // False when it has none of that name.
  void set_text(const std::string& text) const;

 private:
  Variant ask(const char* method, const char* answer) const;

  const Bus* bus_;
  Address address_;
  Run run_;
};

}  // namespace quorva::dialogs
