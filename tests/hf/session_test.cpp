#include "ovr-hf/session.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <fstream>
#include <random>

#include "ovr-core/files.h"
#include "tests/support/error_of.h"
#include "tests/support/temp_dir.h"

namespace ovr::hf {
namespace {

namespace fs = std::filesystem;

std::string page_of(const fs::path& folder) {
  return read_file(folder / "index.html").text.value_or("");
}

void save(const fs::path& folder, const std::string& page) {
  std::ofstream(folder / "index.html") << page;
}

// What the steps should do, told with whole pages.
struct Expected {
  std::string page;
  std::vector<std::string> undo, redo;

  void change(std::string next) {
    undo.push_back(std::exchange(page, std::move(next)));
    if (undo.size() > 100) undo.erase(undo.begin());
    redo.clear();
  }
  void step(std::vector<std::string>& from, std::vector<std::string>& to) {
    if (from.empty()) return;
    to.push_back(std::exchange(page, from.back()));
    from.pop_back();
  }
};

TEST(Session, AnyOrderOfStepsLeadsWhereWholeCopiesWould) {
  const TempDir dir;
  std::mt19937 random(7);
  const auto any = [&](int below) { return static_cast<int>(random() % below); };
  Expected expected{"<p id=a>aa</p><p id=b>aa</p>"};
  save(dir.path, expected.page);
  std::size_t deepest = 0;
  for (int n = 0; n < 600; ++n) {
    const int what = any(1000);
    if (what < 600) {
      const std::string text(1 + any(4), static_cast<char>('a' + any(2)));
      const std::string id(1, static_cast<char>('a' + any(2)));
      const auto edited = session::edit(dir.path, "", {{id, {{"text", text}}}});
      ASSERT_TRUE(edited) << edited.error();
      if (const std::string now = page_of(dir.path); now != expected.page) expected.change(now);
    } else if (what < 780) {
      (void)session::step(dir.path, session::Way::Undo);
      expected.step(expected.undo, expected.redo);
    } else if (what < 900) {
      (void)session::step(dir.path, session::Way::Redo);
      expected.step(expected.redo, expected.undo);
    } else if (what < 995) {
      const std::string page = "<p id=a>" + std::string(1 + any(3), 'a') + "</p><p id=b>b</p>";
      ASSERT_TRUE(session::replace(dir.path, page));
      if (page != expected.page) expected.change(page);
    } else {
      expected = {"<p id=a>a</p><p id=b>" + std::to_string(n) + "</p>"};
      save(dir.path, expected.page);
    }
    ASSERT_EQ(page_of(dir.path), expected.page) << "after " << n;
    const auto depths = session::depths(dir.path, expected.page);
    ASSERT_EQ(depths.undo, expected.undo.size()) << "after " << n;
    ASSERT_EQ(depths.redo, expected.redo.size()) << "after " << n;
    deepest = std::max(deepest, depths.undo);
  }
  EXPECT_EQ(deepest, 100u);
  EXPECT_EQ(entries(dir.path / ".ovr/backup").size(), 20u);
}

TEST(Session, CopiesOfAFileDriveNoneOfAnotherAway) {
  const TempDir dir;
  ASSERT_TRUE(session::keep_copy(dir.path, "index-old.html", "old"));
  for (int n = 0; n < 25; ++n) ASSERT_TRUE(session::keep_copy(dir.path, "index.html", "new"));
  EXPECT_EQ(entries(dir.path / ".ovr/backup").size(), 21u);
}

TEST(Session, AFailedWriteCostsNoStep) {
  const TempDir dir;
  const std::string first = "<p id=a>a</p>";
  save(dir.path, first);
  ASSERT_TRUE(session::edit(dir.path, "", {{"a", {{"text", "b"}}}}));
  const std::string second = page_of(dir.path);
  rlimit usual{};
  ::getrlimit(RLIMIT_FSIZE, &usual);
  const rlimit none{.rlim_cur = 0, .rlim_max = usual.rlim_max};
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  ::setrlimit(RLIMIT_FSIZE, &none);  // as on a disk that takes no more
  EXPECT_EQ(error_of(session::step(dir.path, session::Way::Undo)), session::kNotSaved);
  ::setrlimit(RLIMIT_FSIZE, &usual);
  std::signal(SIGXFSZ, handler);
  EXPECT_EQ(page_of(dir.path), second);
  ASSERT_TRUE(session::step(dir.path, session::Way::Undo));
  EXPECT_EQ(page_of(dir.path), first);
}

TEST(Session, NothingIsWrittenThroughLinksOfAStrangersFolder) {
  const TempDir dir;
  const fs::path folder = dir.path / "c", other = dir.path / "other";
  fs::create_directory(folder);
  fs::create_directories(other / "backup");
  for (int n = 0; n < 25; ++n) std::ofstream(other / "backup" / ("index-" + std::to_string(n)));
  fs::create_symlink(other, folder / ".ovr");
  save(folder, "<p id=a>a</p>");
  EXPECT_EQ(error_of(session::edit(folder, "", {{"a", {{"text", "b"}}}})),
            "Could not make a backup copy, so nothing was changed.");
  EXPECT_EQ(page_of(folder), "<p id=a>a</p>");
  EXPECT_EQ(entries(other / "backup").size(), 25u);
}

}  // namespace
}  // namespace ovr::hf
