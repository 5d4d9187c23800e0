// Watches the shape of a plan while a model writes it. Small models don't always end: they start their object
// over, add keys of their own or repeat rows until nothing is left to pay for.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace quorva {

class JsonStreamScanner {
 public:
  // Takes the whole reply so far and reads what is new in it, up to the end of the object.
  void feed(std::string_view reply);

  bool is_closed() const { return closed_end_.has_value(); }
  bool is_started_over() const { return cut_.has_value(); }  // Or it went on with what belongs to no plan.
  size_t read_so_far() const { return at_; }
  size_t rows_done() const { return rows_done_; }        // Whole objects in the lists of the object,
  size_t rows_in_list() const { return rows_in_list_; }  // and in the newest one.

 private:
  friend std::optional<std::string> salvage_reply_object(const JsonStreamScanner& scanner,
                                                         std::string_view reply);
  friend std::optional<std::string> keep_finished_rows(const JsonStreamScanner& scanner,
                                                       std::string_view reply);

  void read(char c);
  void read_in_text(char c, std::string_view reply);
  void close(char bracket);
  void end_key(std::string_view key);

  size_t at_ = 0;     // Of the next byte. All places are such offsets.
  std::string open_;  // The brackets that are still open.
  bool in_text_ = false;
  bool in_comment_ = false;
  bool escaped_ = false;
  char last_ = 0;  // The last byte that was no white space; '"' for a whole text.
  std::optional<size_t> key_begin_;
  std::optional<size_t> last_comma_;  // Between two keys of the object.
  std::vector<std::string> keys_;
  size_t rows_done_ = 0;
  size_t rows_in_list_ = 0;
  size_t last_row_end_ = 0;
  std::optional<size_t> closed_end_;
  std::optional<size_t> cut_;
};

// The part that is worth reading, once the object was closed or started over.
std::optional<std::string> salvage_reply_object(const JsonStreamScanner& scanner, std::string_view reply);
// All whole rows of a reply that broke off or found no end; nothing when there is none.
std::optional<std::string> keep_finished_rows(const JsonStreamScanner& scanner, std::string_view reply);

}  // namespace quorva
