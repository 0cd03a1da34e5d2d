#include <gtest/gtest.h>

#include "app/mcp/catalogue.h"
#include "app/mcp/long_answer.h"
#include "app/mcp/server.h"
#include "app/mcp/tools.h"
#include "ovr-core/json.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr::mcp {
namespace {

std::string error(const std::string& id, int code, const std::string& message) {
  return R"({"error":{"code":)" + std::to_string(code) + R"(,"message":")" + message +
         R"("},"id":)" + id + R"(,"jsonrpc":"2.0"})";
}

TEST(McpServer, AnswersEveryLineWhileTheClientIsStillConnecting) {
  std::promise<std::shared_ptr<Client>> never;
  const auto server = std::make_shared<Server>(never.get_future().share(), [](std::string_view) {});
  const std::string pong = R"({"id":1,"jsonrpc":"2.0","result":{}})";
  const std::string invalid = error("null", -32600, "Invalid Request");
  const std::string nothing = "nothing";
  const struct {
    const char* why;
    std::string line, want;
  } cases[] = {
      {"white space", " \t\r", nothing},
      {"a request", R"({"jsonrpc":"2.0","id":1,"method":"ping"})", pong},
      {"a line that ends as on Windows", "{\"jsonrpc\":\"2.0\",\"id\":1,\"method\":\"ping\"}\r",
       pong},
      {"null is an id too", R"({"jsonrpc":"2.0","id":null,"method":"ping"})",
       R"({"id":null,"jsonrpc":"2.0","result":{}})"},
      {"the largest whole number", R"({"jsonrpc":"2.0","id":18446744073709551615,"method":"ping"})",
       R"({"id":18446744073709551615,"jsonrpc":"2.0","result":{}})"},
      {"1.0 stays 1.0", R"({"jsonrpc":"2.0","id":1.0,"method":"ping"})",
       R"({"id":1.0,"jsonrpc":"2.0","result":{}})"},
      {"two values", "{} {}", error("null", -32700, "Parse error")},
      {"not UTF-8", "\"\xff\"", error("null", -32700, "Parse error")},
      {"nested without end", std::string(100000, '['), error("null", -32700, "Parse error")},
      {"an empty batch", "[]", invalid},
      {"a batch of no messages", R"([1,"a"])", "[" + invalid + "," + invalid + "]"},
      {"a batch of notifications", R"([{"jsonrpc":"2.0","method":"a"}])", nothing},
      {"a batch with one answer",
       R"([{"jsonrpc":"2.0","method":"a"},{"jsonrpc":"2.0","id":1,"method":"ping"}])",
       "[" + pong + "]"},
      {"a notification, whatever its name", R"({"jsonrpc":"2.0","method":"ping"})", nothing},
      {"a cancellation of nothing",
       R"({"jsonrpc":"2.0","method":"notifications/cancelled","params":{"requestId":7}})", nothing},
      {"an unknown method", R"({"jsonrpc":"2.0","id":"x","method":"nope"})",
       error("\"x\"", -32601, "Method not found: nope")},
      {"no method", R"({"jsonrpc":"2.0","id":1})", error("1", -32600, "Invalid Request")},
      {"an answer of the assistant", R"({"jsonrpc":"2.0","id":1,"result":{}})", nothing},
      {"its failure", R"({"id":1,"error":{}})", nothing},
      {"no version", R"({"id":1,"method":"ping"})", error("1", -32600, "Invalid Request")},
      {"an unknown tool",
       R"({"jsonrpc":"2.0","id":1,"method":"tools/call","params":{"name":"Status"}})",
       error("1", -32602, "Unknown tool: Status")},
      {"null as arguments",
       R"({"jsonrpc":"2.0","id":1,"method":"tools/call","params":{"name":"status","arguments":null}})",
       error("1", -32602, "arguments must be an object")},
      {"an unknown prompt", R"({"jsonrpc":"2.0","id":1,"method":"prompts/get"})",
       error("1", -32602, "Unknown prompt: ")},
  };
  for (const auto& [why, line, want] : cases) {
    EXPECT_EQ(server->handle_line(line).value_or(nothing), want) << why;
  }
}

TEST(McpServer, StructuredContentHoldsTheDataAndTheSentence) {
  const struct {
    Json data;
    const char* want;
  } cases[] = {{{{"a", 1}}, R"({"a":1,"message":"Hi."})"},
               {{{"message", "own"}}, R"({"message":"own"})"},
               {{1, 2}, R"({"message":"Hi.","result":[1,2]})"},
               {Json::object(), "null"},
               {nullptr, "null"}};
  for (const auto& [data, want] : cases) {
    const Json result = call_result(ToolOut{"Hi.", data}, true);
    EXPECT_EQ(to_text(value(result, "structuredContent")), want);
    const bool more = !data.empty();
    EXPECT_EQ(result["content"][0]["text"], more ? "Hi.\n\n" + to_text(data) : "Hi.");
    EXPECT_EQ(member(call_result(ToolOut{"Hi.", data}, false), "structuredContent"), nullptr);
  }
  const Json stopped = call_result(fail(kCancelled), true);
  EXPECT_EQ(to_text(stopped), R"({"content":[{"text":"Stopped.","type":"text"}],"isError":true})");
}

TEST(McpServer, AnAnswerThatIsTooLongSaysWhereItEndsEarly) {
  const std::string han = "\u6F22";
  std::string speech;
  for (int i = 0; i < 90'000; ++i) speech += han;
  const Json texts(200, speech.substr(0, 900)), numbers(9'000, 1234);
  const struct {
    const char* why;
    Json json;
    std::vector<std::string> ends;  // of each list or text
  } cases[] = {
      {"short ones are left alone", {{"a", "b"}}, {"b"}},
      {"a text of three bytes a character", {{"a", speech}}, {han + "…"}},
      {"a list of such texts", {{"a", texts}}, {"… 150 more"}},
      {"lists of the same name",
       {{"a", {{"keys", Json(90, 1)}}}, {"b", {{"keys", numbers}}}, {"c", {{"keys", numbers}}}},
       {"1", "… 4500 more", "… 4500 more"}},
  };
  for (const auto& [why, json, ends] : cases) {
    SCOPED_TRACE(why);
    ToolOut answer{"Here.", json};
    shorten(answer, "catalog");
    EXPECT_LE(answer.text.size() + to_text(answer.json).size(), kMostAnswer + 500);
    EXPECT_EQ(answer.json != json, answer.text.find("shortened") != std::string::npos);
    std::vector<std::string> found;
    for (const auto& part : answer.json) {
      const Json& list = part.is_object() ? part["keys"] : part;
      const Json& end = list.is_array() ? list.back() : list;
      found.push_back(end.is_string() ? end.get<std::string>() : to_text(end));
      EXPECT_TRUE(is_utf8(found.back()));
    }
    ASSERT_EQ(found.size(), ends.size());
    for (std::size_t i = 0; i < ends.size(); ++i) EXPECT_TRUE(found[i].ends_with(ends[i]));
  }
  forget_long_answers();
}

TEST(McpTools, EveryToolOfTheCatalogueHasABodyThatChecksItsTexts) {
  Client nobody(true, Http{"tok", 1});
  for (const auto& tool : tool_defs()) {
    const auto result = run_tool(nobody, s(tool, "name"), Json::object());
    ASSERT_FALSE(result) << tool["name"];
    const Json& schema = tool["inputSchema"];
    std::string expected = "Ovrel stopped answering.";
    for (const auto& name : schema["required"]) {
      const std::string key = name;
      if (schema["properties"][key]["type"] != "string") continue;
      expected = "Missing \"" + key + "\".";
      break;
    }
    if (member(schema["properties"], "component")) {
      expected = "Give \"component\": {json, html, css, motion}.";
    }
    // Which file these two work on is the application's to find out.
    if (s(tool, "name").ends_with("_beats")) expected = "Ovrel stopped answering.";
    EXPECT_EQ(result.error(), expected) << tool["name"];
  }
}

}  // namespace
}  // namespace ovr::mcp
