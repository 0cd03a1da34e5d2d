#include <gtest/gtest.h>

#include <fstream>

#include "app/fonts/collection.h"
#include "app/fonts/fonts.h"
#include "tests/support/temp_dir.h"

using namespace ovr;
using namespace ovr::fonts;

namespace {

std::string big_endian(std::uint64_t value, int size) {
  std::string bytes;
  for (int i = size - 1; i >= 0; --i) bytes += static_cast<char>(value >> (8 * i) & 0xff);
  return bytes;
}

// A "name" table that holds a PostScript name in two bytes a letter.
std::string name_table(std::string_view name) {
  std::string text;
  for (const char c : name) text += std::string(1, '\0') + c;
  return big_endian(0, 2) + big_endian(1, 2) + big_endian(18, 2) + big_endian(3, 2) +
         big_endian(1, 2) + big_endian(0x409, 2) + big_endian(6, 2) + big_endian(text.size(), 2) +
         big_endian(0, 2) + text;
}

// A collection whose faces each have a "name" and a "body" of odd length.
std::string collection(const std::vector<std::string>& names) {
  std::string file = "ttcf" + big_endian(0x10000, 4) + big_endian(names.size(), 4);
  const std::size_t heads = file.size() + 4 * names.size(), head = 12 + 2 * 16;
  std::string tables, bodies;
  for (std::size_t i = 0; i < names.size(); ++i) file += big_endian(heads + i * head, 4);
  for (const auto& name : names) {
    const std::string table = name_table(name), body = "body of " + name;
    const std::size_t at = heads + names.size() * head + bodies.size();
    tables += big_endian(0x10000, 4) + big_endian(2, 2) + std::string(6, '\1');
    tables += "body" + big_endian(7, 4) + big_endian(at, 4) + big_endian(body.size(), 4);
    tables +=
        "name" + big_endian(8, 4) + big_endian(at + body.size(), 4) + big_endian(table.size(), 4);
    bodies += body + table;
  }
  return file + tables + bodies;
}

}  // namespace

TEST(Fonts, OneFaceComesOutOfACollectionWhole) {
  const TempDir dir;
  const auto file = dir.path / "two.ttc";
  const std::string whole = collection({"First-Face", "Second"});
  std::ofstream(file, std::ios::binary) << whole;
  const auto face = collection_face(file, "Second");
  ASSERT_TRUE(face);
  EXPECT_EQ(face->substr(44, 16), std::string("body of Second") + std::string(2, '\0'));
  EXPECT_EQ(face->substr(12, 16),
            "body" + big_endian(7, 4) + big_endian(44, 4) + big_endian(14, 4));
  EXPECT_FALSE(collection_face(file, "Third"));
  // Wherever the file ends too early, there is no face, and nothing else happens.
  for (std::size_t size = 0; size < whole.size(); size += 7) {
    std::filesystem::resize_file(file, size);
    EXPECT_FALSE(collection_face(file, "Second")) << size;
    std::ofstream(file, std::ios::binary) << whole;
  }
}

TEST(Fonts, FacesBecomeFamilies) {
  const TempDir dir;
  for (const char* name : {"a.ttf", "b.otf", "c.pfb"}) std::ofstream(dir.path / name) << "x";
  const auto path = [&](const char* name) { return (dir.path / name).string(); };
  const auto list = build(
      std::vector<platform::FontFace>{{"Ant", "Oblique", "Ant-Oblique", path("a.ttf"), 400, false},
                                      {"ANT", "Semi Bold", "Ant-Semi", path("b.otf"), 400, false},
                                      {"Ant", "Bold", "Ant-Bold", path("b.otf"), 600, false},
                                      {"Ant", "Bold", "Ant-Bold", path("b.otf"), 600, false},
                                      {"Ant", "Thin", "Ant-Var", path("a.ttf"), 100, false, 1},
                                      {"Ant", "Light", "Ant-Var", path("a.ttf"), 300, false, 2},
                                      {".Hidden", "Regular", "Hidden", path("a.ttf")},
                                      {"Old", "Regular", "Old", path("c.pfb")},
                                      {"Gone", "Regular", "Gone", path("d.ttf")}});
  ASSERT_EQ(list.families.size(), 1u);
  std::vector<std::string> faces;
  for (const auto& face : list.families[0].faces) {
    faces.push_back(face.style + " " + std::to_string(face.weight) +
                    (face.italic ? " italic" : ""));
  }
  EXPECT_EQ(faces, (std::vector<std::string>{"Thin 100", "Light 300", "Bold 600", "Semi Bold 600",
                                             "Oblique 400 italic"}));
  EXPECT_EQ(list.find("f-0000000000", "Ant-Semi")->style, "Semi Bold");
}
