// The files of a sort as a page sends them.
#pragma once

#include <string>

#include "json/value.h"

namespace quorva {

// "Letters/plan.txt" lies in the folder Letters of the sorted folder /in.
inline json::Value input_file(const std::string& place, json::Value::Object more = {}) {
  const size_t slash = place.rfind('/');
  more["path"] = "/in/" + place;
  more["name"] = place.substr(slash + 1);
  if (slash != std::string::npos) more["relativeDir"] = place.substr(0, slash);
  return more;
}

}  // namespace quorva
