/*
 * Turns the speech of a media file into timed words. transcribe first has write_sound decode the
 * audio into a WAV file, measuring its levels in the same pass. It then gives that file to
 * by_whisper or by_renderer, which each start an outside program, follow its progress lines and
 * parse the JSON that it leaves. Both end in finish with the length of the sound, and the levels
 * serve once more to tell where something is heard. Errors travel up as sentences for the user,
 * and a step that fails ends the run.
 */
#include "ovr-auto/captions.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <thread>

#include "ovr-auto/autocut.h"
#include "ovr-auto/sound.h"
#include "ovr-auto/words.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/ffmpeg.h"

namespace ovr::captions {
namespace fs = std::filesystem;
namespace {

constexpr int kRate = 16000;  // samples a second, as whisper wants them
constexpr const char* kNoTools = "The caption tools are missing. Go to Home and press Download.";

// Takes only two or three letters from a to z after trimming and lowering, so " EN " becomes "en".
// Anything else, such as "en-US" or an empty text, becomes "auto", and the callers compare with
// that very word.
std::string language_of(std::string_view text) {
  const std::string language = lower_ascii(trim(text));
  const bool code = (language.size() == 2 || language.size() == 3) &&
                    std::ranges::all_of(language, [](char c) { return c >= 'a' && c <= 'z'; });
  return code ? language : "auto";
}

// A WAV file that is written while the sound arrives.
class Wav {
 public:
  // The header goes out first with a count of zero, to hold its place until close knows the true
  // length.
  explicit Wav(const fs::path& path) : file_(path, std::ios::binary) { write_header(); }

  void add(std::span<const float> samples) {
    std::vector<std::int16_t> whole(samples.size());
    std::ranges::transform(samples, whole.begin(), [](float sample) {
      // Full scale is 32768, but the largest 16-bit number is 32767. So 0.5 becomes 16384, -1.0
      // becomes -32768, and 1.0 is held at 32767 where it would otherwise wrap round to a negative
      // number.
      return static_cast<std::int16_t>(std::lrint(std::clamp(sample * 32768, -32768.f, 32767.f)));
    });
    file_.write(reinterpret_cast<const char*>(whole.data()), 2 * whole.size());
    count_ += whole.size();
  }
  double seconds() const { return static_cast<double>(count_) / kRate; }

  // Completes the file; false when something of it could not be written.
  bool close() {
    // The header has 44 bytes whatever the count is, so writing it again at the start replaces the
    // first one exactly and leaves the samples alone.
    file_.seekp(0);
    write_header();
    file_.close();
    // The stream keeps its failed state, so this one test also covers a file that never opened and
    // each earlier write.
    return !file_.fail();
  }

 private:
  void write_header() {
    const auto text = [&](std::string_view four) { file_.write(four.data(), 4); };
    // Writes the lowest byte first, as WAV demands on any machine: 16000 in four bytes is 80 3E 00
    // 00 in hex.
    const auto number = [&](std::uint64_t value, int bytes) {
      value = std::min<std::uint64_t>(value, 0xFFFFFFFF);  // longer than WAV can tell
      for (; bytes > 0; --bytes, value >>= 8) file_.put(static_cast<char>(value & 255));
    };
    // The RIFF size counts what follows it: 36 bytes of header and two for each sample. One second
    // gives 32000 bytes of data and 32036 here.
    text("RIFF"), number(36 + 2 * count_, 4), text("WAVE");
    text("fmt "), number(16, 4), number(1, 2), number(1, 2);
    // After the rate come the bytes a second, the bytes of one sample and its bits. They must
    // agree with the mono 16-bit samples that add writes.
    number(kRate, 4), number(2 * kRate, 4), number(2, 2), number(16, 2);
    text("data"), number(2 * count_, 4);
  }

  std::ofstream file_;
  std::uint64_t count_ = 0;
};

// What write_sound hands on: the WAV file, the seconds that words may fill, and the levels of the
// same samples. Levels and file share one clock, so times found in one hold in the other.
struct Heard {
  fs::path file;
  double seconds = 0;
  std::vector<float> levels;
};

// Decodes the audio once and feeds each piece to both the file and the levels, so the whole sound
// is never held here. It takes the first 5 % of the progress; without a known duration the bar
// waits at 0.
Result<Heard> write_sound(const Tools& tools, const Media& media, const fs::path& target,
                          const Report& report, const Cancel& cancel) {
  constexpr const char* preparing = "Getting the audio ready…";
  report(0, preparing);
  std::error_code ignored;
  fs::remove(target, ignored);  // a link there could lead to anything
  Wav wav(target);
  Levels levels(kRate);
  const auto read = samples(tools, media.path, {.rate = kRate}, cancel, [&](auto some) {
    wav.add(some);
    levels.add(some);
    if (media.duration > 0) report(0.05 * std::min(wav.seconds() / media.duration, 1.0), preparing);
  });
  // Only these two errors get the sentence about audio; others keep their own text.
  if (!read && (read.error() == kNoSound || read.error() == kUnreadableSound))
    return fail("Could not read the sound of this file. Does it have audio?");
  if (!read) return fail(read.error());
  if (!wav.close()) return fail(plain(kNotSaved, to_utf8(target.string())));
  // A tenth of a second is 1600 samples. An empty sound track ends here too, before a recogniser
  // is started.
  if (wav.seconds() < 0.1) return fail("This file has no sound to transcribe.");
  // A word after the end of its media would be refused.
  const double longest = media.duration > 0 ? media.duration : wav.seconds();
  // When the decoded sound runs to 10.05 s in a file of 10 s, the words get 10 s. The levels still
  // cover all that was decoded.
  return Heard{target, std::min(wav.seconds(), longest), levels.all()};
}

std::string listening(double percent) { return "Listening… " + number_text(percent) + " %"; }

// Lets whisper-cli write `<output>.json`. A language that it does not know it finds by itself.
Result<Output> run_whisper(const Tools& tools, const fs::path& sound, const fs::path& output,
                           const std::string& language, const Report& report,
                           const Cancel& cancel) {
  // This may be 0 when the number is not known, and then four threads are used. Otherwise it is at
  // most eight: 16 processors still give 8.
  const unsigned processors = std::thread::hardware_concurrency();
  Command command = tools.command(*tools.whisper);
  command.add({"-m", tools.whisper_model->string(), "-f", sound.string(), "-l", language, "-ojf",
               "-pp", "-t", std::to_string(processors == 0 ? 4 : std::min(processors, 8u)), "-of",
               output.string()});
  bool unknown = false;
  auto ran = run(command, cancel, [&](Stream, std::string_view line) {
    // The complaint about the language can only be seen in the output, so it is remembered here
    // and acted on after the run has ended.
    if (line.find("unknown language") != std::string_view::npos) unknown = true;
    constexpr std::string_view key = "progress =";
    const auto at = line.find(key);
    if (at == std::string_view::npos) return;
    line = trim(line.substr(at + key.size()));
    while (line.ends_with('%')) line.remove_suffix(1);
    // The last part of a file can count for more than a whole.
    const double percent = std::clamp(read_number(trim(line)).value_or(0), 0.0, 100.0);
    // A line with "progress = 45%" is read as 45 and shown as 0.05 + 0.9 × 0.45 = 0.455. That
    // leaves the start to write_sound and the end to the clean-up. Text that is no number counts
    // as 0.
    report(0.05 + 0.9 * percent / 100, listening(percent));
  });
  // The second run asks for "auto", which this test returns at once, so there is at most one
  // repeat. A run that could not be carried out is not repeated.
  if (!ran || !unknown || language == "auto") return ran;
  return run_whisper(tools, sound, output, "auto", report, cancel);
}

Result<std::vector<Word>> by_whisper(const Tools& tools, const Heard& heard, const fs::path& work,
                                     const std::string& language, const Report& report,
                                     const Cancel& cancel) {
  const fs::path written = work / "whisper.json";
  std::error_code ignored;
  // A file left from an earlier run would pass the test for existence below and bring the wrong
  // words.
  fs::remove(written, ignored);
  report(0.05, listening(0));
  const auto output = run_whisper(tools, heard.file, work / "whisper", language, report, cancel);
  if (!output) return fail(output.error());
  // Both are needed: an exit code of 0 and the file itself.
  if (output->code != 0 || !fs::exists(written, ignored)) {
    // Lowered once, so that the phrases below match however the program writes them.
    const std::string error = lower_text(output->err);
    const bool model = error.find("failed to load model") != std::string::npos ||
                       error.find("invalid model") != std::string::npos;
    return fail(plain(model ? "The caption tools could not start. Go to Home and press Download to "
                              "get them again."
                            : "Making the captions stopped with an error. Try again, or try a "
                              "shorter file.",
                      trim(output->err)));
  }
  report(0.96, "Cleaning up the words…");
  auto text = read_file(written);
  if (!text.text)
    return fail(plain("The captions could not be read. Please try again.", text.error));
  auto words = parse_whisper_json(std::move(*text.text));
  if (!words) return fail(words.error());
  return finish(drop_silent(std::move(*words), heard.levels), heard.seconds);
}

// How far the renderer says that it has come, from 0 to 1. It tells the length once, in `duration`.
std::optional<double> told_progress(std::string_view line, double& duration) {
  const auto json = parse_json(line);
  if (!json) return std::nullopt;
  const auto number = [&](const char* key) {
    const Json* value = member(*json, key);
    return value && value->is_number() ? std::optional(value->get<double>()) : std::nullopt;
  };
  // The length may come on an earlier line than the position, so the caller keeps it between
  // calls; a line without it leaves it as it was.
  duration = number("durationSeconds").value_or(duration);
  // Above 1 it is taken as a percentage, so 42 gives 0.42, while 1 means done. Without this
  // number, 30 s through a length of 120 s gives 0.25. The result can still lie outside 0 to 1;
  // the caller clamps it.
  if (const auto progress = number("progress")) return *progress > 1 ? *progress / 100 : *progress;
  if (const auto through = number("through"); through && duration > 0) return *through / duration;
  return std::nullopt;
}

Result<std::vector<Word>> by_renderer(const Tools& tools, const Heard& heard, const fs::path& work,
                                      const std::string& language, const Report& report,
                                      const Cancel& cancel) {
  auto command = tools.hyperframes();
  if (!command) return fail(kNoTools);
  const fs::path folder = work / "hf";
  std::error_code error;
  // The folder starts empty, so a transcript found in it later belongs to this run. Only one level
  // is created, so `work` must already exist.
  fs::remove_all(folder, error);
  if (!fs::create_directory(folder, error)) return fail(plain(kNotSaved, error));
  command->add({"transcribe", heard.file.string(), "--json", "--engine", "whisper", "--model",
                "small", "--dir", folder.string()});
  if (language != "auto") command->add({"--language", language});
  command->folder = folder;

  report(0.02, "Listening…");
  double duration = 0;
  const auto output = run(*command, cancel, [&](Stream stream, std::string_view line) {
    if (stream != Stream::Err) return;
    const auto progress = told_progress(line, duration);
    if (!progress) return;
    const double share = std::clamp(*progress, 0.0, 1.0);
    report(0.02 + 0.93 * share, listening(std::round(share * 100)));
  });
  if (!output) return fail(output.error());

  std::optional<std::string> text;
  // The first file that can be read wins; without one, the program's standard output is parsed
  // instead.
  for (const char* name : {"transcript.json", "assets/transcript.json"}) {
    if (!text) text = read_file(folder / name).text;
  }
  // It is only asked where the speech model is missing, and wants one, too.
  if (!text && output->code != 0) return fail(plain(kNoTools, trim(output->err)));
  // Text that is no JSON becomes null, which leads to an empty list of words and the errors below.
  // A plain array and an object with "words" are both accepted, and elements that do not parse are
  // left out.
  const Json json = parse_json(text ? *text : output->out).value_or(nullptr);
  std::vector<Word> words;
  for (const auto& element : json.is_array() ? json : list_in(json, "words")) {
    if (auto word = parse_simple_json(element)) words.push_back(std::move(*word));
  }
  // Words that were found count even when the exit code is not 0; the code only chooses the
  // sentence when there are none.
  if (words.empty()) {
    if (output->code != 0) return fail(plain(kNoTools, trim(output->err)));
    return fail("No speech was found in this file.");
  }
  return finish(std::move(words), heard.seconds);
}

}  // namespace

Result<Speech> transcribe(const Tools& tools, const Media& media, const fs::path& work,
                          std::string_view language, const Report& report, const Cancel& cancel) {
  if (!tools.ffmpeg) return fail(kNoVideoTools);
  // The path of a model is not enough: its file must be there, or the work goes to the renderer.
  const bool whisper = tools.whisper && tools.whisper_model && is_file(*tools.whisper_model);
  const auto heard = write_sound(tools, media, work / "audio.wav", report, cancel);
  if (!heard) return fail(heard.error());
  // Both functions must keep the same parameters and result, since one call serves either.
  auto words = (whisper ? by_whisper : by_renderer)(tools, *heard, work, language_of(language),
                                                    report, cancel);
  if (!words) return fail(words.error());
  report(1, "Found " + std::to_string(words->size()) + " words");
  // The shortest pause that anybody may have cut out.
  const auto sound = autocut::plan(heard->levels, {}, {.min_pause = 0.2}, heard->seconds).keep;
  return Speech{std::move(*words), sound};
}

}  // namespace ovr::captions
