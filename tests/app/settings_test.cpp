#include "app/settings/settings.h"

#include <gtest/gtest.h>

#include "app/assistants/gate.h"
#include "app/routes.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "tests/support/temp_dir.h"

using namespace ovr;

TEST(Settings, MergesOneGroupAndLeavesTheOthers) {
  const TempDir dir;
  const auto file = dir.write("settings.json", R"({"update":{"skip":"2.0"},"ui":{"a":1,"b":2}})");
  EXPECT_EQ(settings::set_key(file, "ui", {{"a", nullptr}, {"c", false}}),
            (Json{{"b", 2}, {"c", false}}));
  EXPECT_EQ(parse_json(*read_file(file).text),
            Json::parse(R"({"update":{"skip":"2.0"},"ui":{"b":2,"c":false}})"));
  EXPECT_EQ(settings::set_key(file, "update", Json::object()).error(), "Unknown settings group.");
  EXPECT_EQ(settings::set_key(file, "agent", {{"provider", "Claude"}}).error(),
            "Choose an AI assistant: claude, codex or antigravity.");
  EXPECT_FALSE(settings::set_key(file, "ui", {{"x", std::string(65530, 'x')}}));
}

TEST(Settings, NeverLosesWhatItCannotRead) {
  const TempDir dir;
  const auto damaged = dir.write("settings.json", "{\"ui\": {");
  EXPECT_TRUE(settings::set_key(damaged, "ui", {{"a", 1}}));
  EXPECT_EQ(read_file(dir.path / "settings.json.bad").text, "{\"ui\": {");
  std::filesystem::create_directories(dir.path / "odd/settings.json");  // cannot be read as a file
  EXPECT_EQ(settings::set_key(dir.path / "odd/settings.json", "ui", {{"a", 1}}).error(),
            "Could not save the settings.");
}

TEST(Gate, RefusesEverythingThatThePersonDidNotAllow) {
  const Json off = Json::object();
  const Json on = {
      {"enabled", true}, {"allowEdit", true}, {"allowRender", false}, {"allowRun", true}};
  const Json word = {{"enabled", "true"}, {"allowEdit", true}};
  const Json reads = {{"enabled", true}, {"allowEdit", false}};
  const Json looks = {{"enabled", true}, {"allowEdit", false}, {"allowRun", true}};
  const char* const kNoChanges = "Changes by your AI assistant are turned off";
  const Json render = {{"args", {"render"}}}, lint = {{"args", {"lint"}}};
  struct Case {
    const char* method;
    Json args, settings;
    const char* begins;  // empty: allowed
  };
  for (const auto& [method, args, settings, begins] : std::vector<Case>{
           {"project.list", {}, off, "Assistant access: off."},
           {"project.list", {}, word, "Assistant access: off."},
           {"app.status", {}, off, ""},
           {"agent.guide", {}, off, ""},
           {"project.list", {}, on, ""},
           {"autocut.run", {}, reads, ""},
           {"autocut.run", {{"apply", true}}, reads, kNoChanges},
           {"media.import", {}, on, ""},
           {"project.save", {}, on, "This is not available"},
           {"Project.list", {}, on, "This is not available"},
           {"agent.status", {}, on, "This is not available"},
           {"render.start", {}, on, "Making the final video"},
           {"hf.run", lint, on, ""},
           {"hf.run", render, on, "Making the final video"},
           {"hf.run", lint, looks, ""},
           {"hf.run", {{"args", {"timeline", "--json"}}}, looks, ""},
           {"hf.run", {{"args", {"timeline", ".", "delete", "#a"}}}, looks, kNoChanges},
           {"hf.run", {{"args", {"tts", "Hello"}}}, looks, kNoChanges},
           {"hf.run", {{"args", {"normalize-audio", "--write=true"}}}, looks, kNoChanges},
           {"hf.run", {{"args", {"media-treatment", "--clear"}}}, looks, kNoChanges},
           {"hf.run", {{"args", {"media-treatment", "--clear"}}}, on, ""},
       }) {
    const auto sentence = refusal(method, args, settings);
    EXPECT_EQ(!sentence.has_value(), !*begins) << method;
    EXPECT_TRUE(!sentence || sentence->starts_with(begins)) << method;
  }
}

TEST(Gate, OpensNoRequestByAccident) {
  int open = 0;
  for (const auto& row : routes()) open += row.access != Access::None;
  EXPECT_EQ(open, 69);
}
