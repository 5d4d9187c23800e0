/*
 * Tells the shape of the value under the reader and splits its numbers into sign, whole part and
 * double.
 */
#include "json/value_reader.h"

namespace quorva::json {

Form ValueReader::form() const {
  if (value_->is_null()) return Form::kNull;
  if (value_->get<bool>()) return Form::kBoolean;
  if (value_->get<std::string>()) return Form::kText;
  if (value_->get<Value::Array>()) return Form::kList;
  if (value_->get<Value::Object>()) return Form::kObject;
  return Form::kNumber;
}

Number ValueReader::read_number() const {
  // Only for `Form::kNumber`: for other shapes `number()` is empty and must not be dereferenced.
  const double real = *value_->number();
  if (auto* whole = value_->get<int64_t>()) {
    // The cast wraps a negative number: -1 is kept as 18446744073709551615, and `kind` tells how
    // to take it.
    return {.kind = *whole < 0 ? Number::kNegative : Number::kNotNegative,
            .whole = static_cast<uint64_t>(*whole),
            .real = real};
  }
  if (auto* large = value_->get<uint64_t>())
    return {.kind = Number::kNotNegative, .whole = *large, .real = real};
  return {.kind = Number::kReal, .real = real};
}

}  // namespace quorva::json
