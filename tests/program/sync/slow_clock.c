// Sets the time of day back by SECONDS_BEHIND, as on a computer whose clock is wrong. Loaded into the program with
// LD_PRELOAD.
#define _GNU_SOURCE
#include <stdlib.h>
#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

int clock_gettime(clockid_t clock, struct timespec* time) {
  const int result = syscall(SYS_clock_gettime, clock, time);
  if (result == 0 && clock == CLOCK_REALTIME) time->tv_sec -= atol(getenv("SECONDS_BEHIND"));
  return result;
}
