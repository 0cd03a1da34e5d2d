#pragma once
#include <functional>
#include <future>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

#include "app/client/client.h"
#include "app/mcp/tool.h"
#include "ovr-core/json.h"
#include "ovr-core/proc.h"

namespace ovr::mcp {

// The Model Context Protocol (JSON-RPC 2.0) without its streams. Messages are lines of text.
class Server : public std::enable_shared_from_this<Server> {
 public:
  using Write = std::function<void(std::string_view line)>;  // called by one thread at a time

  // Only tool calls wait for the client: finding the running app can take seconds.
  Server(std::shared_future<std::shared_ptr<Client>> client, Write write)
      : client_(std::move(client)), write_(std::move(write)) {}

  // Answers one line of input, if it asks for an answer.
  std::optional<std::string> handle_line(std::string_view line);
  // Answers one message. Tool calls answer later, through `send`.
  std::optional<std::string> handle(const Json& message);
  void send(std::string_view message);

  // Tells every running call to stop, and waits for them for at most five seconds.
  void stop();

 private:
  struct ToolCall {
    Json id, args, progress_token;
    std::string key, tool;
    bool reports = false;
    Cancel cancel;
  };
  std::string initialize(const Json& id, const Json& params);
  std::optional<std::string> start_call(const Json& id, const Json& params);
  void cancel_call(const Json& id);
  void work(const ToolCall& call);
  Result<ToolOut> run(const ToolCall& call);
  void finish(const ToolCall& call, const Result<ToolOut>& result);

  const std::shared_future<std::shared_ptr<Client>> client_;
  const Write write_;
  std::mutex write_mutex_;
  std::mutex calls_mutex_;
  std::map<std::string, Cancel> calls_;  // by the request's id as JSON text
  std::mutex mutex_;                     // guards what `initialize` settles
  std::string version_ = "2025-11-25";
  std::optional<std::string> client_name_;
};

// The MCP form of a tool's outcome.
Json call_result(const Result<ToolOut>& result, bool structured);

}  // namespace ovr::mcp
