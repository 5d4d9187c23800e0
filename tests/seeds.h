// Which random stories a test plays: SEED=7 RUNS=1 repeats one.
#pragma once

#include <cstdlib>
#include <vector>

namespace quorva {

inline int number_from(const char* variable, int usual) {
  const char* text = std::getenv(variable);
  return text ? std::atoi(text) : usual;
}

inline std::vector<int> seeds(int usual_runs) {
  std::vector<int> seeds;
  for (int run = 0; run < number_from("RUNS", usual_runs); ++run)
    seeds.push_back(number_from("SEED", 1) + run);
  return seeds;
}

}  // namespace quorva
