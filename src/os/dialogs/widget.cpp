#include "os/dialogs/widget.h"

#include <algorithm>

namespace quorva::dialogs {
namespace {

constexpr const char* kAccessible = "org.a11y.atspi.Accessible";
constexpr const char* kAction = "org.a11y.atspi.Action";

constexpr uint32_t kShowing = 1u << 25;  // In the first word of the states.
constexpr uint32_t kLabelledBy = 2;
constexpr int kMostActions = 20;

// Takes each element of the list that a reply consists of.
template <class Take>
void for_each_in(const Variant& reply, Take take) {
  const Variant list(g_variant_get_child_value(reply.get(), 0), g_variant_unref);
  for (size_t i = 0; i < g_variant_n_children(list.get()); ++i) {
    take(Variant(g_variant_get_child_value(list.get(), i), g_variant_unref).get());
  }
}

}  // namespace

Variant Widget::ask(const char* method, const char* answer) const {
  return bus_->call(address_, kAccessible, method, nullptr, answer, run_);
}

Role Widget::role() const {
  guint32 number = 0;
  g_variant_get(ask("GetRole", "(u)").get(), "(u)", &number);
  return static_cast<Role>(number);
}

std::string Widget::name() const {
  return g_variant_get_string(bus_->property(address_, kAccessible, "Name", "s", run_).get(), nullptr);
}

bool Widget::is_showing() const {
  std::vector<uint32_t> states;
  for_each_in(ask("GetState", "(au)"), [&](GVariant* word) { states.push_back(g_variant_get_uint32(word)); });
  return !states.empty() && (states.front() & kShowing);
}

bool Widget::has_label() const {
  bool found = false;
  for_each_in(ask("GetRelationSet", "(a(ua(so)))"), [&](GVariant* relation) {
    guint32 kind = 0;
    g_variant_get_child(relation, 0, "u", &kind);
    found |= kind == kLabelledBy;
  });
  return found;
}

std::vector<Widget> Widget::children() const {
  std::vector<Widget> children;
  for_each_in(ask("GetChildren", "(a(so))"), [&](GVariant* child) {
    const char* owner = nullptr;
    const char* path = nullptr;
    g_variant_get(child, "(&s&o)", &owner, &path);
    if (g_dbus_is_name(owner)) children.emplace_back(*bus_, Address{owner, path}, run_);
  });
  return children;
}

// One by one: the list of all actions has their translated names.
bool Widget::do_action(std::string_view name) const {
  const int count = g_variant_get_int32(bus_->property(address_, kAction, "NActions", "i", run_).get());
  for (int i = 0; i < std::min(count, kMostActions); ++i) {
    const Variant reply = bus_->call(address_, kAction, "GetName", g_variant_new("(i)", i), "(s)", run_);
    const char* found = nullptr;
    g_variant_get(reply.get(), "(&s)", &found);
    if (name != found) continue;
    bus_->call(address_, kAction, "DoAction", g_variant_new("(i)", i), "(b)", run_);
    return true;
  }
  return false;
}

void Widget::set_text(const std::string& text) const {
  bus_->call(address_, "org.a11y.atspi.EditableText", "SetTextContents", g_variant_new("(s)", text.c_str()),
             "(b)", run_);
}

}  // namespace quorva::dialogs
