// A model's plan for some files, as it comes in. Models bend the form that they were asked for, so it is read
// key by key, and what can't be read is left out.
//
//   const PlanReply reply(text);  // Throws UnusableReply.
//   std::vector<SortingPlan> rows = reply.rows();
//   claim_files(rows, files);  // Until then `file` and `source_path` are what the model wrote.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "json/value.h"
#include "sort/plan/plan.h"

namespace quorva {

// Its text says why: "empty response". It holds nothing that the model wrote.
class UnusableReply : public Error {
 public:
  using Error::Error;
};

class PlanReply {
 public:
  explicit PlanReply(std::string_view reply);

  bool has_rows() const;  // It has a list of them, even if that is empty.
  std::vector<SortingPlan> rows() const;
  std::span<const json::Value> left_in_place() const;

 private:
  const json::Value reply_;
};

SortingPlan read_plan_row(const json::Value& row);

}  // namespace quorva
