// The scripted model server, for tests in C++. How to write a script: see model_server.mjs.
//
//   ModelServer server;
//   server.play(R"([{"status": 429}, {"text": "Hello"}])");
//   ... a call to server.url("ollama") ...
//   EXPECT_EQ(server.requests().at(0).path, "/api/generate");
#pragma once

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "json/record.h"
#include "tests/sandbox.h"

namespace quorva {

struct ModelRequest {
  uint32_t call = 0;
  uint64_t time = 0;  // Milliseconds since 1970.
  std::string role;
  std::string method;
  std::string path;
  std::map<std::string, std::string> query;
  std::map<std::string, std::string> headers;  // Names in small letters.
  std::string body;
  std::optional<uint64_t> closed;  // When the other side left before it had its whole answer.
  static const json::Record record;
};
inline const json::Record ModelRequest::record{
    "ModelRequest",
    json::field("call", &ModelRequest::call),
    json::field("time", &ModelRequest::time).defaulted(),
    json::field("role", &ModelRequest::role).defaulted(),
    json::field("method", &ModelRequest::method).defaulted(),
    json::field("path", &ModelRequest::path).defaulted(),
    json::field("query", &ModelRequest::query).defaulted(),
    json::field("headers", &ModelRequest::headers).defaulted(),
    json::field("body", &ModelRequest::body).defaulted(),
    json::field("closed", &ModelRequest::closed),
};

class ModelServer {
 public:
  ModelServer() {
    int input[2], output[2];
    if (pipe2(input, O_CLOEXEC) || pipe2(output, O_CLOEXEC)) throw std::runtime_error("no pipe");
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, input[0], STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&files, output[1], STDOUT_FILENO);
    std::string program = find_program(), log = log_.path() / "log";
    char node[] = "node";
    char* words[] = {node, program.data(), log.data(), nullptr};
    const int failure = posix_spawnp(&process_, node, &files, nullptr, words, environ);
    posix_spawn_file_actions_destroy(&files);
    close(input[0]);
    close(output[1]);
    input_ = fdopen(input[1], "w");
    output_ = fdopen(output[0], "r");
    if (failure) throw std::runtime_error("node does not start");
    url_ = read_line();
  }
  ModelServer(const ModelServer&) = delete;
  ~ModelServer() {
    fclose(input_);
    waitpid(process_, nullptr, 0);
    fclose(output_);
  }

  // "http://127.0.0.1:43123/ollama"
  std::string url(std::string_view role) const { return url_ + "/" + std::string(role); }

  // From now on it follows this script.
  void play(std::string script) const {
    for (char& letter : script) letter = letter == '\n' ? ' ' : letter;
    fputs((script + "\n").c_str(), input_);
    fflush(input_);
    if (const std::string answer = read_line(); answer != "ready") throw std::runtime_error(answer);
  }

  // What was asked so far.
  std::vector<ModelRequest> requests() const {
    std::vector<ModelRequest> requests;
    std::ifstream log(log_ / "log");
    for (std::string line; std::getline(log, line) && !log.eof();) {
      auto entry = json::from_json<ModelRequest>(line);
      if (!entry.closed) {
        requests.push_back(std::move(entry));
        continue;
      }
      for (ModelRequest& request : requests) {
        if (request.call == entry.call) request.closed = entry.closed;
      }
    }
    return requests;
  }

  // Waits until that many requests have come.
  std::vector<ModelRequest> wait_for_requests(size_t count) const {
    return wait_until([&](const auto& requests) { return requests.size() >= count; });
  }

  // Waits until so many requests were left by the other side before their answers were complete.
  std::vector<ModelRequest> wait_until_left(size_t count = 1) const {
    return wait_until([&](const auto& requests) {
      return std::ranges::count_if(requests, [](const auto& request) {
               return request.closed.has_value();
             }) >= static_cast<ptrdiff_t>(count);
    });
  }

 private:
  // Beside the tests of the source folder in which this program was built.
  static std::string find_program() {
    std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe");
    while (folder != folder.root_path()) {
      folder = folder.parent_path();
      const std::filesystem::path program = folder / "tests/stand-ins/model_server.mjs";
      if (std::filesystem::exists(program)) return program;
    }
    throw std::runtime_error("model_server.mjs is not there");
  }

  std::vector<ModelRequest> wait_until(const auto& fits) const {
    constexpr int kTries = 24'000;  // Some minutes: it only guards against hangs.
    for (int tries = 0; tries < kTries; ++tries, std::this_thread::sleep_for(std::chrono::milliseconds{10})) {
      if (std::vector<ModelRequest> seen = requests(); fits(seen)) return seen;
    }
    throw std::runtime_error("the model server waits in vain");
  }

  std::string read_line() const {
    std::string line;
    for (int letter; (letter = fgetc(output_)) != EOF && letter != '\n';) line += static_cast<char>(letter);
    return line;
  }

  Sandbox log_;
  pid_t process_ = 0;
  FILE* input_ = nullptr;
  FILE* output_ = nullptr;
  std::string url_;
};

}  // namespace quorva
