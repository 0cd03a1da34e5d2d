/*
 * Holds the table of commands, the functions that its rows point to and the lookups over it. A row
 * names either a fixed tool or a function that builds the request from the arguments, and may name
 * another that prints lines below the answer. The request functions expect that the number of
 * words was checked against the row before. For `open` the request is a first guess, which
 * resolve_open settles by looking at the disk and asking the app. Options and flags stand both in
 * the row's lists and in its help texts, so a change has to be made in both.
 */
#include "app/cli/commands.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>

#include "app/mcp/tools.h"
#include "ovr-core/json.h"
#include "ovr-core/names.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-media/render_options.h"

namespace ovr::cli {
namespace {

// The names in a row's options are the ones that read_args gives a value to. If "--media" were
// missing here, it would be stored as a flag and its value would land among the words.
constexpr std::string_view kCaptionOptions[] = {"--language", "--media"};
constexpr std::string_view kAutocutOptions[] = {"--min-pause", "--mode", "--media"};
constexpr std::string_view kRenderOptions[] = {
    "-o", "--out", "--quality", "--resolution", "--fps", "--format", "--audio-quality"};
constexpr std::string_view kSnapshotOptions[] = {"--at"};
// Flags stand alone, without a value. One that its row does not list is reported by
// not_understood, but the command still runs.
constexpr std::string_view kSpeechFlags[] = {"--no-apply"};

// ---- arguments of the tools ----------------------------------------------------------------

bool is_project(const std::string& id) { return id.starts_with("p-"); }

// An option that was not typed adds no key, not even an empty one. The value goes in as the text
// that was typed, so numbers need their own reading, as in autocut_request.
void copy_option(const Args& args, Json& to, const char* key, std::string_view option) {
  if (const auto value = args.opt(option)) to[key] = *value;
}

// The kind is guessed from the start of the word: "p-1a2b3c4d" is taken for a project and anything
// else for a composition, even a folder. resolve_open corrects this before the request is sent.
Result<Request> open_request(const Args& args) {
  const std::string& id = args.words[0];
  return Request{"show_in_app", {{"kind", is_project(id) ? "project" : "composition"}, {"id", id}}};
}

Result<Request> import_request(const Args& args) {
  Json paths = Json::array();
  // Word 0 is the project, so the files begin at 1. They are made absolute because the app that
  // receives them may work in another folder.
  for (std::size_t i = 1; i < args.words.size(); ++i) paths.push_back(absolute(args.words[i]));
  return Request{"media_import", {{"projectId", args.words[0]}, {"paths", paths}}};
}

Result<Request> captions_request(const Args& args) {
  // "apply" is sent in both cases: true by default, and false with --no-apply.
  Request request{"captions_transcribe",
                  {{"projectId", args.words[0]}, {"apply", !args.has_flag("--no-apply")}}};
  copy_option(args, request.args, "language", "--language");
  copy_option(args, request.args, "mediaId", "--media");
  return request;
}

Result<Request> autocut_request(const Args& args) {
  // minPause and mode belong in this inner object, mediaId beside it in the request. `--min-pause
  // 0.5 --mode pauses` gives {minPause: 0.5, mode: "pauses"}; without either the object is sent
  // empty.
  Json options = Json::object();
  if (const auto text = args.opt("--min-pause")) {
    const auto pause = seconds_of(*text);
    // Stops the command, because the cut would otherwise run without the pause that the person
    // asked for.
    if (!pause) return fail("--min-pause needs a number of seconds, like 0.5.");
    options["minPause"] = *pause;
  }
  copy_option(args, options, "mode", "--mode");
  Request request{"autocut",
                  {{"projectId", args.words[0]},
                   {"options", options},
                   {"apply", !args.has_flag("--no-apply")}}};
  copy_option(args, request.args, "mediaId", "--media");
  return request;
}

Result<Request> render_request(const Args& args) {
  const std::string& id = args.words[0];
  // A project's id is sent as "projectId" and a composition's as "id". The keys added below are
  // the same for both tools.
  Request request = is_project(id) ? Request{"project_render", {{"projectId", id}}}
                                   : Request{"composition_render", {{"id", id}}};
  auto file = args.opt("-o");
  // -o wins over --out when both are typed, in whatever order. opt picks the last one among
  // options of the same name, but these are two names.
  if (!file) file = args.opt("--out");
  if (file) request.args["outPath"] = absolute(*file);
  copy_option(args, request.args, "quality", "--quality");
  copy_option(args, request.args, "resolution", "--resolution");
  copy_option(args, request.args, "format", "--format");
  copy_option(args, request.args, "audioQuality", "--audio-quality");
  // A value that is no whole number sets no key and does not stop the render. not_understood tells
  // the person about it, with the same read_whole.
  if (const auto fps = read_whole<std::uint32_t>(args.opt("--fps").value_or(""))) {
    request.args["fps"] = *fps;
  }
  return request;
}

Result<Request> hf_request(const Args& args) {
  // The row is verbatim, so options behind the id arrive here as words, in their order: `hf c-1
  // snapshot --at 2` gives "snapshot", "--at", "2". The + 1 needs at least one word, which the
  // row's count of two ensures.
  const std::vector<std::string> rest(args.words.begin() + 1, args.words.end());
  return Request{"hf_run", {{"id", args.words[0]}, {"args", rest}}};
}

Result<Request> snapshot_request(const Args& args) {
  // --at is required although it is written as an option: without it times_of finds no piece and
  // returns nothing. "1,2.5,4" becomes the numbers 1, 2.5 and 4.
  const auto times = times_of(args.opt("--at").value_or(""));
  if (!times) return fail("Give the times with --at, for example --at 1,2.5,4");
  return Request{"snapshot", {{"id", args.words[0]}, {"at", *times}}};
}

Result<Request> changes_request(const Args& args) {
  return Request{"composition_changes", {{"id", args.words[0]}}};
}

// ---- lines below the sentence --------------------------------------------------------------

void print(const std::string& text) { std::fwrite(text.data(), 1, text.size(), stdout); }

// A length that is missing or no number counts as 0, so an entry without one still gets its line.
std::string seconds(const Json& entry) {
  const Json& length = mcp::value(entry, "duration");
  return number_text(length.is_number() ? length.get<double>() : 0, 1);
}

void missing_details(const Json& result) {
  for (const auto& tool : mcp::list(result, "missing")) print("  " + s(tool, "message") + "\n");
}

void list_details(const Json& result) {
  // Projects and compositions share this function, as both rows expect an array. With anything
  // else just the sentence above is printed.
  if (!result.is_array()) return;
  for (const auto& one : result) {
    // The last piece is empty unless the entry is marked as missing, so the line normally ends
    // behind the length.
    print(mcp::fill_in("  {}  {}  ({} s){}\n", s(one, "id"), s(one, "name"), seconds(one),
                       mcp::is_true(one, "missing") ? "  folder missing" : ""));
  }
}

void import_details(const Json& result) {
  for (const auto& one : mcp::list(result, "media")) {
    print(mcp::fill_in("  {}  {}  {} s\n", s(one, "id"), s(one, "name"), seconds(one)));
  }
}

void hf_details(const Json& result) {
  print(s(result, "stdout"));
  const std::string errors = s(result, "stderr");
  // The engine command's errors go to stderr again, so that redirecting stdout does not mix them
  // into its output. Writing by length prints percent signs as they are.
  std::fwrite(errors.data(), 1, errors.size(), stderr);
}

void snapshot_details(const Json& result) {
  for (const auto& frame : mcp::list(result, "frames")) {
    print(mcp::fill_in("  {} s  {}\n", mcp::value(frame, "at"), s(frame, "path")));
  }
}

void change_details(const Json& result) {
  if (!result.is_array()) return;
  for (const auto& one : result) {
    print(mcp::fill_in("  {}: {} {} → {}\n", s(one, "target"), s(one, "what"),
                       mcp::value(one, "from"), mcp::value(one, "to")));
  }
}

// ---- the table -----------------------------------------------------------------------------

constexpr Command kCommands[] = {
    {.name = "status",
     .tool = "status",
     .details = missing_details,
     .usage =
         "status [--json]\nShows what is installed, what is missing and whether the app is open.",
     .synopsis = "status",
     .summary = "what is installed and whether the app is open"},
    {.name = "projects",
     .tool = "projects_list",
     .details = list_details,
     .usage = "projects [--json]\nLists editor projects, newest first.",
     .synopsis = "projects",
     .summary = "list editor projects"},
    {.name = "compositions",
     .tool = "compositions_list",
     .details = list_details,
     .usage = "compositions [--json]\nLists the compositions Ovrel knows.",
     .synopsis = "compositions",
     .summary = "list compositions"},
    {.name = "open",
     .words = 1,
     .request = open_request,
     .usage =
         "open <projectId|compositionId|folder>\nShows a project or a composition in the app "
         "(starts the app when needed). A folder with index.html is added as a composition first.",
     .synopsis = "open <id|folder>",
     .summary = "show a project or composition in the app"},
    {.name = "import",
     .words = 2,
     .many = true,
     .request = import_request,
     .details = import_details,
     .usage = "import <projectId> <file>... [--json]\nAdds video, sound or picture files to a "
              "project and makes the preview files.",
     .synopsis = "import <projectId> <file>...",
     .summary = "add files to a project"},
    {.name = "captions",
     .words = 1,
     .options = kCaptionOptions,
     .flags = kSpeechFlags,
     .request = captions_request,
     .usage = "captions <projectId> [--language id] [--media <mediaId>] [--no-apply] "
              "[--json]\nTurns the speech into timed words and saves them as the captions.",
     .synopsis = "captions <projectId> [--language id]",
     .summary = "make captions from the speech"},
    {.name = "autocut",
     .words = 1,
     .options = kAutocutOptions,
     .flags = kSpeechFlags,
     .request = autocut_request,
     .usage = "autocut <projectId> [--min-pause 0.5] [--mode pauses|fillers] [--media <mediaId>] "
              "[--no-apply] [--json]\nFinds the parts worth keeping and turns them into clips.",
     .synopsis = "autocut <projectId> [--min-pause 0.5]",
     .summary = "cut out the pauses"},
    {.name = "render",
     .words = 1,
     .options = kRenderOptions,
     .request = render_request,
     .usage = "render <projectId|compositionId> [-o file.mp4] [--quality draft|standard|high] "
              "[--resolution 720p|1080p|4k] [--format mp4|mp3] [--audio-quality best|good|small] "
              "[--json]\nMakes the final video; --format mp3 saves only the sound of a project as "
              "an MP3 (best 320, good 192, small 128 kbps).",
     .synopsis = "render <projectId|compositionId> [-o file.mp4] [--quality draft|standard|high] "
                 "[--format mp4|mp3]"},
    {.name = "hf",
     .words = 2,
     .many = true,
     .verbatim = true,
     .request = hf_request,
     .details = hf_details,
     .usage = "hf <compositionId> <command> [args...]\nRuns one allowed engine command (lint, "
              "check, snapshot, timeline, …) in the composition folder.",
     .synopsis = "hf <compositionId> <engine command...>",
     .summary = "run an allowed engine command in a composition"},
    {.name = "snapshot",
     .words = 1,
     .options = kSnapshotOptions,
     .request = snapshot_request,
     .details = snapshot_details,
     .usage = "snapshot <compositionId> --at 1,2,3 [--json]\nSaves still frames at those seconds "
              "and prints their paths.",
     .synopsis = "snapshot <compositionId> --at 1,2,3",
     .summary = "save still frames"},
    {.name = "changes",
     .words = 1,
     .request = changes_request,
     .details = change_details,
     .usage =
         "changes <compositionId> [--json]\nLists what the person changed since the last mark.",
     .synopsis = "changes <compositionId>",
     .summary = "what the person changed since the last mark"},
    {.name = "guide",
     .tool = "guide",
     .usage = "guide\nPrints the guide for writing compositions Ovrel can fine-tune.",
     .synopsis = "guide",
     .summary = "how to write compositions for Ovrel"},
    {.name = "mcp",
     .usage = "mcp\nRuns the MCP server on stdin/stdout, for any AI assistant that speaks MCP "
              "(Claude Code, Claude Desktop, Codex, Antigravity, …).",
     .synopsis = "mcp",
     .summary = "run as an MCP server on stdin/stdout"}};

// The width that a synopsis is padded to, so that the summaries line up. The longest one with a
// summary, that of hf, has 38 characters, which leaves three blanks. A new one of 41 or more would
// run straight into its summary.
constexpr std::size_t kSynopsisWidth = 41;

}  // namespace

const Command* find_command(std::string_view name) {
  // The whole name has to match, and case counts. The pointer leads into the table, which lasts as
  // long as the program, so the caller neither frees nor copies it.
  const auto found = std::ranges::find(kCommands, name, &Command::name);
  return found == std::end(kCommands) ? nullptr : found;
}

// Collects sentences instead of failing, so one call can tell about several words. They come in
// the order flags, surplus words, and for render its choices and --fps.
std::vector<std::string> not_understood(const Command& command, const Args& args) {
  std::vector<std::string> sentences;
  const auto unknown = [&](const std::string& word) {
    sentences.push_back("Not understood: " + word + ". Try: ovrel " + std::string(command.name) +
                        " --help");
  };
  for (const auto& flag : args.flags) {
    if (std::ranges::find(command.flags, flag) == command.flags.end()) unknown(flag);
  }
  // Starts behind the words that the command expects: `open a b` expects one, so "b" is reported.
  // Rows with many take any number and skip the loop.
  for (std::size_t i = command.words; i < args.words.size() && !command.many; ++i) {
    unknown(args.words[i]);
  }
  // The request function serves as the mark of the render row. Replacing it in the table without
  // changing this line would silently drop the checks below.
  if (command.request != render_request) return sentences;
  render::Options options;
  // An option that was not typed keeps the default of render::Options, so the check runs on a full
  // set of choices.
  options.quality = args.opt("--quality").value_or(options.quality);
  options.resolution = args.opt("--resolution").value_or(options.resolution);
  const auto choices = options.unknown_choices();
  sentences.insert(sentences.end(), choices.begin(), choices.end());
  // Tells apart an --fps that was not typed, which needs no sentence, from one that read_whole
  // cannot read. render_request leaves the key out in both cases.
  if (const auto fps = args.opt("--fps"); fps && !read_whole<std::uint32_t>(*fps)) {
    sentences.push_back("--fps needs a whole number, like 30: the film keeps its own.");
  }
  return sentences;
}

// A row's usage begins with the command's own name and has its description behind a line break, so
// guide gives "Usage: ovrel guide" with the explanation on the next line.
std::string usage_of(const Command& command) {
  return "Usage: ovrel " + std::string(command.usage);
}

// The list is built from the table, so a new row shows up by itself and in the table's order. The
// options at the end are written by hand and have to follow read_args.
std::string main_usage() {
  std::string text = "Ovrel command line\n\nUsage: ovrel <command> [options]\n\nCommands:\n";
  for (const auto& command : kCommands) {
    std::string line(command.synopsis);
    // render has a synopsis but no summary, and padding it would leave blanks at the end of its
    // line. max keeps resize from cutting a synopsis that is longer than the column.
    if (!command.summary.empty()) line.resize(std::max(line.size(), kSynopsisWidth), ' ');
    text += "  " + line + std::string(command.summary) + "\n";
  }
  return text +
         "\nOptions for every command:\n"
         "  --json     print JSON instead of sentences\n"
         "  --agent    act as an AI assistant: follow the AI assistant settings and write to the "
         "activity log\n"
         "  --help     help for a command\n";
}

// Settles what the typed word means. A project's folder is tried first, then a word that can be an
// id goes on unchanged, and what remains is taken for a composition's folder. That folder is added
// when the app does not list it yet, so `open` can change the list of compositions.
Result<Request> resolve_open(Client& client, const Request& request) {
  namespace fs = std::filesystem;
  // Both readings are kept: the word as an id and the same word as a path. In /films, "demo" is
  // also /films/demo, with links resolved if it exists.
  const std::string typed = s(request.args, "id"), folder = absolute(typed);
  const auto holds = [&](const char* file) {
    // With an error code is_regular_file does not throw: a path that cannot be looked at counts as
    // not holding the file.
    std::error_code ignored;
    return fs::is_regular_file(fs::path(folder) / file, ignored);
  };
  if (holds("project.json")) {
    const auto status = client.call(request.tool, "app.status", Json::object());
    // projectsDir goes through absolute as the typed folder did, so a link on the way does not
    // make one place look like two. If status fails or the place differs, the checks below go on.
    const fs::path place(folder);
    // A copy that lies elsewhere is not the project that the app would open.
    if (status && place.parent_path() == absolute(s(*status, "projectsDir"))) {
      // The folder's name is the project's id: for p-1a2b3c4d in projectsDir that is "p-1a2b3c4d".
      return Request{request.tool, {{"kind", "project"}, {"id", place.filename().string()}}};
    }
  }
  std::error_code ignored;
  // A word with p- stays an id even when a folder of that name lies here. Any other word gives way
  // to an existing folder.
  const bool may_be_id =
      safe_name(typed) && (is_project(typed) || !fs::is_directory(folder, ignored));
  // An index.html decides for the folder, even when the word could be an id.
  if (!holds("index.html") && may_be_id) return request;
  if (fs::is_regular_file(folder, ignored)) {
    return fail(
        "This is a file. ovrel open shows a project or a composition: give its id or its folder. "
        "ovrel import adds a file to a project.");
  }
  std::string id;
  // A list that cannot be read is no error yet: the id stays empty and the folder is added below.
  if (const auto known = client.call(request.tool, "hf.list", Json::object());
      known && known->is_array()) {
    for (const auto& one : *known) {
      // The comparison is by text, so it finds a composition when the app lists the same absolute
      // form. The first match wins, because id is filled while it is still empty.
      if (s(one, "path") == folder && id.empty()) id = s(one, "id");
    }
  }
  if (id.empty()) {
    // Refuses what is no composition, with the reason.
    const auto added = mcp::run_tool(client, "composition_add", {{"path", folder}});
    if (!added) return fail(added.error());
    id = s(added->json, "id");
  }
  // The tool stays the one from the table; the kind and the id replace the first guess of
  // open_request.
  return Request{request.tool, {{"kind", "composition"}, {"id", id}}};
}

}  // namespace ovr::cli
