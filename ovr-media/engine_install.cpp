#include <algorithm>

#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/engine.h"
#include "ovr-media/engine_package.h"
#include "ovr-media/renderer.h"

namespace ovr::engine {
namespace fs = std::filesystem;
namespace {

constexpr const char* kMissing = "The render engine is missing. Go to Home and press Download.";
constexpr const char* kNotSaved = "Could not save the render engine on this computer.";
constexpr const char* kDownloading = "Downloading the render engine…";
constexpr const char* kBrowser = "Getting the render browser ready…";

std::string last_line(const std::string& text) {
  std::vector<std::string> lines = render::split_lines(text);
  std::erase_if(lines,
                [](const std::string& line) { return trim(line).starts_with("npm notice"); });
  return render::last_useful_line(lines);
}

// "Downloading 45.5%" gives 45.5.
std::optional<double> percent_in(std::string_view line) {
  const auto sign = line.find('%');
  if (sign == std::string_view::npos) return std::nullopt;
  std::size_t from = sign;
  while (from > 0 &&
         (std::isdigit(static_cast<unsigned char>(line[from - 1])) || line[from - 1] == '.')) {
    --from;
  }
  const auto value = read_number(line.substr(from, sign - from));
  return value && *value <= 100 ? value : std::nullopt;
}

Result<void> download(const Tools& tools, const Report& report, const Cancel& cancel) {
  if (status(tools).bundled) {
    return fail("The render engine inside the app is damaged. Please download Ovrel again.");
  }
  if (!tools.node || !tools.npm) return fail(kMissing);
  report(0.02, kDownloading);
  std::error_code error;
  fs::create_directories(tools.engine_dir, error);
  if (error) return fail(plain(kNotSaved, error));
  // The lock file pins every package below the two by its hash.
  for (const auto& [name, text] :
       {std::pair("package.json", kPackageJson), {"package-lock.json", kPackageLock}}) {
    const fs::path file = tools.engine_dir / name;
    if (read_file(file).text == text) continue;
    if (auto saved = write_atomic(file, text, kNotSaved); !saved) return saved;
  }
  Command npm = tools.command(*tools.npm);
  npm.folder = tools.engine_dir;
  npm.add({"ci", "--ignore-scripts", "--no-audit", "--no-fund", "--omit=dev", "--loglevel=error",
           "--no-update-notifier"});
  npm.env.emplace_back("npm_config_cache", (tools.data_dir / "npm-cache").string());
  npm.env.emplace_back("npm_config_update_notifier", "false");
  double reached = 0.05;
  const auto output = run(npm, cancel, [&](Stream, std::string_view) {
    reached = std::min(0.6, reached + 0.01);
    report(reached, kDownloading);
  });
  if (!output && output.error() == kDiskFull) {
    fs::remove_all(tools.engine_dir / "node_modules", error);
    fs::remove_all(tools.data_dir / "npm-cache", error);
  }
  if (!output) return fail(output.error());
  if (output->code == 0 && status(tools).installed) return {};
  log("npm exit " + std::to_string(output->code) + ": " + last_line(output->err));
  return fail("Could not download the render engine. Check the internet connection and try again.");
}

}  // namespace

Result<void> install(const Tools& tools, const Report& given, const Cancel& cancel) {
  const Report report = given ? given : Report([](double, std::string_view) {});
  const bool right = package_version(tools.engine_dir, "hyperframes") == kRendererVersion &&
                     package_version(tools.engine_dir, "gsap") == kGsapVersion;
  if (!right || !status(tools).installed) {
    if (auto done = download(tools, report, cancel); !done) return done;
  }
  report(0.65, kBrowser);
  auto command = render::renderer(tools);
  if (!command) return fail(command.error());
  command->add({"browser", "ensure"});
  const auto output = run(*command, cancel, [&](Stream, std::string_view line) {
    if (const auto percent = percent_in(line)) report(0.65 + *percent / 100 * 0.33, kBrowser);
  });
  if (!output) return fail(output.error());
  if (output->code == 0 && browser_path(tools)) {
    report(1, "The render engine is ready.");
    return {};
  }
  log("browser ensure exit " + std::to_string(output->code) + ": " +
      last_line(output->out + "\n" + output->err));
  return fail(
      "Could not get the render browser ready. Check the internet connection and try again.");
}

}  // namespace ovr::engine
