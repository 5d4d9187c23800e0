#include "shell/page_view.h"

#include "base/log.h"
#include "base/panic.h"
#include "bridge/message.h"
#include "json/value.h"
#include "net/certificates.h"
#include "net/endpoints.h"
#include "net/url.h"
#include "os/private_dir.h"
#include "os/system_language.h"
#include "shell/drawing_thread.h"

namespace quorva {
namespace {

constexpr const char* kScheme = "quorva";
constexpr std::string_view kHome = "quorva://localhost";

// The page is loaded again this long after its process died, so that a page that kills its process at once
// doesn't keep the whole computer busy.
constexpr unsigned kPauseBeforeReload = 500;  // ms

// When WebKit's network process dies, a page or one of its scripts can be lost on its way, without a word.
// The window would stay empty. So a page that has not called the core after this time is loaded once more,
// and then each time after twice as long.
constexpr unsigned kPatience = 15'000;  // ms

// Messages reach the page as the argument of this one function, never as script text.
constexpr const char* kReceive = "window.quorvaReceive?.(messages)";
constexpr size_t kBatchSize = 1 << 20;  // Bytes; a single message may be longer.
// WebKit doesn't tell a page that the program ends.
constexpr const char* kLeave = "dispatchEvent(new Event('pagehide'))";
constexpr unsigned kLongestLeave = 1'000;  // ms, for a page that hangs.
constexpr const char* kBackground =
    "return getComputedStyle(document.documentElement).getPropertyValue('--bg-content').trim()";

void serve(WebKitURISchemeRequest* request, gpointer find_file) {
  PageFile file =
      (*static_cast<GtkDesktop::FindFile*>(find_file))(webkit_uri_scheme_request_get_path(request));
  if (!file.bytes.data()) {
    g_autoptr(GError) missing =
        g_error_new_literal(G_IO_ERROR, G_IO_ERROR_NOT_FOUND, "There is no such page");
    webkit_uri_scheme_request_finish_error(request, missing);
    return;
  }
  g_autoptr(GInputStream) bytes =
      g_memory_input_stream_new_from_data(file.bytes.data(), file.bytes.size(), nullptr);
  std::string type(file.type);
  webkit_uri_scheme_request_finish(request, bytes, file.bytes.size(), type.c_str());
}

std::string text_of(JSCValue* object, const char* key) {
  g_autoptr(JSCValue) value = jsc_value_object_get_property(object, key);
  g_autofree char* text = jsc_value_to_string(value);
  return text ? text : "";
}

bool is_ours(std::string_view address) {
  return address.starts_with(kHome) && address.substr(kHome.size()).starts_with('/');
}

const char* address_of(WebKitNavigationAction* action) {
  return webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
}

// A page is no place to go back from or to load again: that would throw away what it is doing. What helps
// with texts stays in the menu.
void leave_out_browsing(WebKitContextMenu* menu) {
  for (int i = static_cast<int>(webkit_context_menu_get_n_items(menu)) - 1; i >= 0; --i) {
    WebKitContextMenuItem* item = webkit_context_menu_get_item_at_position(menu, i);
    switch (webkit_context_menu_item_get_stock_action(item)) {
      case WEBKIT_CONTEXT_MENU_ACTION_GO_BACK:
      case WEBKIT_CONTEXT_MENU_ACTION_GO_FORWARD:
      case WEBKIT_CONTEXT_MENU_ACTION_STOP:
      case WEBKIT_CONTEXT_MENU_ACTION_RELOAD:
        webkit_context_menu_remove(menu, item);
        break;
      default:
        break;
    }
  }
}

// Without a graphics card, as in a virtual machine or a remote session, the web view imitates one in
// software. The textures of its layers then lie in the page's own memory, which grows to four times its size
// and stays so.
bool has_graphics_card() {
  std::error_code none;
  for (const auto& device : std::filesystem::directory_iterator("/dev/dri", none)) {
    if (device.path().filename().native().starts_with("renderD")) return true;
  }
  return false;
}

// XIM, which GTK takes for Chinese and Korean when nothing else is set up, gives the web view a window of its
// own with the first field that is used. Plainly drawn pages never reach that one: all would be empty.
bool types_through_xim() {
  g_autoptr(GtkIMContext) input = gtk_im_multicontext_new();
  gtk_im_context_reset(input);  // It chooses its method only when it is used.
  const char* method = gtk_im_multicontext_get_context_id(GTK_IM_MULTICONTEXT(input));
  return g_strcmp0(method, "xim") == 0;
}

// Pages call the service, too, and the web view takes no list of authorities but the system's. What it does
// take is one certificate for one host: the service's own, if SSL_CERT_FILE holds a valid one.
void trust_service(WebKitWebContext* context) {
  const auto file = trusted_certificates_file();
  const auto service = parse_url(address_of(Endpoint::kService));
  if (!file || !service || service->scheme != "https") return;
  g_autoptr(GSocketConnectable) identity = g_network_address_parse_uri(service->text.c_str(), 443, nullptr);
  if (!identity) return;
  const char* host = g_network_address_get_hostname(G_NETWORK_ADDRESS(identity));
  g_autolist(GTlsCertificate) certificates = g_tls_certificate_list_new_from_file(file->c_str(), nullptr);
  for (GList* entry = certificates; entry; entry = entry->next) {
    auto* certificate = G_TLS_CERTIFICATE(entry->data);
    if (g_tls_certificate_verify(certificate, identity, nullptr) != 0) continue;
    webkit_web_context_allow_tls_certificate_for_host(context, certificate, host);
  }
}

// WebKit asks the C library, which knows no language whose locale isn't installed, and not LANGUAGE. Then
// pages would begin in another language than the tray and the messages.
void tell_language(WebKitWebContext* context) {
  const std::string system = preferred_system_language();
  const std::string language = system.substr(0, system.find_first_of(".@"));  // Of "de_DE.UTF-8".
  const char* const languages[] = {language.c_str(), nullptr};
  if (!language.empty()) webkit_web_context_set_preferred_languages(context, languages);
}

}  // namespace

WebKitWebContext* make_page_context(const std::filesystem::path& storage, GtkDesktop::FindFile find_file) {
  make_private_dir(storage);
  g_autoptr(WebKitWebsiteDataManager) data = webkit_website_data_manager_new(
      "base-data-directory", storage.c_str(), "base-cache-directory", (storage / "cache").c_str(), nullptr);
  WebKitWebContext* context = webkit_web_context_new_with_website_data_manager(data);
  webkit_web_context_register_uri_scheme(
      context, kScheme, serve, new GtkDesktop::FindFile(std::move(find_file)),
      [](gpointer kept) { delete static_cast<GtkDesktop::FindFile*>(kept); });
  WebKitSecurityManager* security = webkit_web_context_get_security_manager(context);
  webkit_security_manager_register_uri_scheme_as_secure(security, kScheme);
  webkit_security_manager_register_uri_scheme_as_cors_enabled(security, kScheme);
  trust_service(context);
  tell_language(context);
  return context;
}

PageView::PageView(WebKitWebContext* context, PageCall call, std::function<void()> loaded)
    : call_(std::move(call)), loaded_(std::move(loaded)) {
  g_autoptr(WebKitUserContentManager) content = webkit_user_content_manager_new();
  g_signal_connect(
      content, "script-message-received::quorva",
      G_CALLBACK(+[](WebKitUserContentManager*, WebKitJavascriptResult* message, PageView* self) {
        self->take_call(webkit_javascript_result_get_js_value(message));
      }),
      this);
  webkit_user_content_manager_register_script_message_handler(content, "quorva");

  view_ = WEBKIT_WEB_VIEW(
      g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", context, "user-content-manager", content, nullptr));
  webkit_settings_set_javascript_can_open_windows_automatically(webkit_web_view_get_settings(view_), TRUE);
  if (!has_graphics_card() && !types_through_xim()) {
    webkit_settings_set_hardware_acceleration_policy(webkit_web_view_get_settings(view_),
                                                     WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
  }

  g_signal_connect(view_, "decide-policy",
                   G_CALLBACK(+[](WebKitWebView*, WebKitPolicyDecision* decision,
                                  WebKitPolicyDecisionType type, PageView* self) -> gboolean {
                     if (type != WEBKIT_POLICY_DECISION_TYPE_NAVIGATION_ACTION) return FALSE;
                     WebKitNavigationAction* action = webkit_navigation_policy_decision_get_navigation_action(
                         WEBKIT_NAVIGATION_POLICY_DECISION(decision));
                     if (is_ours(address_of(action))) return FALSE;
                     // A frame that loads by itself opens nothing.
                     if (webkit_navigation_action_is_user_gesture(action))
                       self->open_outside(address_of(action));
                     webkit_policy_decision_ignore(decision);
                     return TRUE;
                   }),
                   this);
  g_signal_connect(
      view_, "create",
      G_CALLBACK(+[](WebKitWebView*, WebKitNavigationAction* action, PageView* self) -> GtkWidget* {
        self->open_outside(address_of(action));
        return nullptr;
      }),
      this);
  g_signal_connect(view_, "context-menu",
                   G_CALLBACK(+[](WebKitWebView*, WebKitContextMenu* menu, GdkEvent*, WebKitHitTestResult*,
                                  PageView*) -> gboolean {
                     leave_out_browsing(menu);
                     return webkit_context_menu_get_n_items(menu) == 0;
                   }),
                   this);
  g_signal_connect(view_, "load-changed",
                   G_CALLBACK(+[](WebKitWebView*, WebKitLoadEvent event, PageView* self) {
                     if (event != WEBKIT_LOAD_FINISHED) return;
                     self->send_batch();  // The page before may have gone without ever taking its last batch.
                     self->look_at_theme();
                   }),
                   this);
  g_signal_connect(view_, "web-process-terminated",
                   G_CALLBACK(+[](WebKitWebView*, WebKitWebProcessTerminationReason, PageView* self) {
                     self->load_again();
                   }),
                   this);
}

void PageView::open(std::string_view route) {
  coming_ = std::string(kHome) + std::string(route);
  load_opened(kPatience);
}

void PageView::load_opened(unsigned patience) {
  if (patience_timer_ != 0) g_source_remove(patience_timer_);
  patience_ = patience;
  webkit_web_view_load_uri(view_, coming_.c_str());
  auto look = [](gpointer data) {
    auto* self = static_cast<PageView*>(data);
    self->patience_timer_ = 0;
    if (self->coming_.empty()) return;
    log_warn("[windows] a page does not come; it is loaded once more");
    self->load_opened(2 * self->patience_);
  };
  patience_timer_ = g_timeout_add_once(patience, look, this);
}

void PageView::send(std::string message) {
  waiting_.push_back(std::move(message));
  if (!is_sending_) send_batch();
}

// The next batch goes when the page has taken this one. However fast messages come, the drawing thread stays
// free.
void PageView::send_batch() {
  is_sending_ = !waiting_.empty();
  if (!is_sending_) return;
  std::string batch;
  for (; !waiting_.empty() && batch.size() < kBatchSize; waiting_.pop_front()) {
    batch += (batch.empty() ? '[' : ',') + waiting_.front();
  }
  batch += ']';

  auto taken = [](GObject* view, GAsyncResult* result, gpointer self) {
    g_autoptr(JSCValue) nothing =
        webkit_web_view_call_async_javascript_function_finish(WEBKIT_WEB_VIEW(view), result, nullptr);
    static_cast<PageView*>(self)->send_batch();
  };
  g_autoptr(GVariant) arguments =
      g_variant_ref_sink(g_variant_new_parsed("{'messages': <%s>}", batch.c_str()));
  webkit_web_view_call_async_javascript_function(view_, kReceive, -1, arguments, nullptr, nullptr, nullptr,
                                                 taken, this);
}

void PageView::look_at_theme() {
  auto take = [](GObject* view, GAsyncResult* result, gpointer data) {
    auto* self = static_cast<PageView*>(data);
    g_autoptr(JSCValue) value =
        webkit_web_view_call_async_javascript_function_finish(WEBKIT_WEB_VIEW(view), result, nullptr);
    g_autofree char* color = value ? jsc_value_to_string(value) : nullptr;
    if (color) gdk_rgba_parse(&self->background_, color);
    self->loaded_();
  };
  webkit_web_view_call_async_javascript_function(view_, kBackground, -1, nullptr, nullptr, nullptr, nullptr,
                                                 take, this);
}

void PageView::leave(std::function<void()> left) {
  left_ = std::move(left);
  static constexpr auto end = [](gpointer self) {
    if (const auto left = std::exchange(static_cast<PageView*>(self)->left_, nullptr)) left();
  };
  g_timeout_add_once(kLongestLeave, end, this);
  auto stored = [](GObject*, GAsyncResult*, gpointer self) { end(self); };
  webkit_web_view_call_async_javascript_function(view_, kLeave, -1, nullptr, nullptr, nullptr, nullptr,
                                                 stored, this);
}

// The answer is a message like any other. The web view's own replies would need script values in this
// process, and it frees those too early.
void PageView::take_call(JSCValue* call) {
  // The first value of a script brings the script engine into this process, with its own signal handlers.
  [[maybe_unused]] static const bool has_taken = (take_fatal_signals(), true);
  coming_.clear();
  std::string id = json::json_quote_text(text_of(call, "id"));
  call_(text_of(call, "command"), text_of(call, "args"), [this, id](const CommandAnswer& answer) {
    on_drawing_thread([this, message = answer_message(id, answer)] { send(message); });
  });
}

void PageView::open_outside(const char* address) {
  send(event_message(kLinkPressed.name, json::json_quote_text(address)));
}

void PageView::load_again() {
  log_warn("[windows] a page's process ended; the page is loaded again");
  loaded_();
  auto load = [](gpointer data) {
    auto* self = static_cast<PageView*>(data);
    if (self->coming_.empty()) return webkit_web_view_reload(self->view_);
    self->load_opened(self->patience_);  // There is nothing to load again yet.
  };
  g_timeout_add_once(kPauseBeforeReload, load, this);
}

}  // namespace quorva
