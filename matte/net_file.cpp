/*
 * Reads a net from a file in the FlatBuffers layout into tensors and layers with plain floats. A
 * Table is a place in the file; place 0 stands for a table that is absent, whose fields all read
 * as 0 or empty, so optional parts need no special care. Numbers are fetched through Table::read,
 * which checks the range and throws Damaged. read_net goes through the kinds, the tensors and then
 * the layers, and settles layers that merely unpack constants on the spot.
 */
#include "matte/net_file.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <numeric>

namespace matte {
namespace {

constexpr std::size_t kMostValues = 1 << 26;  // of one tensor
constexpr int kUnpackHalf = 6, kFillGaps = 124;

// Widens a 16-bit float. The exponent moves from an offset of 15 to one of 127, hence 112: 0x3C00
// has power 15, which becomes 127, the value 1. Power 31 marks infinity and NaN and becomes 255.
// Power 0 has no implied leading 1, so the value is part / 2^24.
float from_half(std::uint32_t half) {
  const std::uint32_t sign = (half & 0x8000) << 16, power = half >> 10 & 31, part = half & 1023;
  if (power == 0) {
    const float small = static_cast<float>(part) / (1 << 24);
    return sign ? -small : small;
  }
  const std::uint32_t wide = power == 31 ? 255 : power + 112;
  return std::bit_cast<float>(sign | wide << 23 | part << 13);
}

std::size_t count_of(const std::vector<int>& shape) {
  std::size_t count = 1;
  for (const int side : shape) {
    // Dividing the limit instead of multiplying the count means that the test itself cannot
    // overflow. An empty shape counts as one value.
    if (side <= 0 || count > kMostValues / static_cast<std::size_t>(side)) throw Damaged();
    count *= static_cast<std::size_t>(side);
  }
  return count;
}

// Type 0 is a 32-bit float, 1 a 16-bit float and 2 a 32-bit integer. The bytes are copied because
// they need not be aligned, and a short value lands in the low half of `raw` on a little-endian
// machine.
std::vector<float> numbers(std::string_view bytes, std::int64_t type) {
  const std::size_t size = type == 1 ? 2 : 4;
  if (type < 0 || type > 2 || bytes.size() % size != 0) throw Damaged();
  std::vector<float> values(bytes.size() / size);
  for (std::size_t i = 0; i < values.size(); ++i) {
    std::uint32_t raw = 0;
    std::memcpy(&raw, bytes.data() + i * size, size);
    values[i] = type == 0   ? std::bit_cast<float>(raw)
                : type == 1 ? from_half(raw)
                            : static_cast<float>(static_cast<std::int32_t>(raw));
  }
  return values;
}

// Only the last dimension has gaps: each row lists the columns that it has.
std::vector<float> without_gaps(const std::vector<float>& packed, const Table& gaps,
                                const std::vector<int>& shape) {
  // With shape {2, 4}, starts {0, 2, 3}, columns {1, 3, 0} and values {5, 6, 7}, row 0 becomes 0 5
  // 0 6 and row 1 becomes 7 0 0 0.
  const auto dimensions = gaps.tables(2);
  if (dimensions.empty() || shape.empty()) throw Damaged();
  const Table& last = dimensions.back();
  // The lists come with entries of 4, 2 or 1 bytes, and a field beside each tells which.
  const auto list = [&](int type, int field) {
    const std::int64_t kind = last.whole(type, 1);
    if (kind < 1 || kind > 3) throw Damaged();
    return last.table(field).wholes(0, kind == 1 ? 4 : kind == 2 ? 2 : 1);
  };
  const auto starts = list(2, 3), columns = list(4, 5);
  // count_of refuses sides below 1, so the division by the width is sound.
  std::vector<float> values(count_of(shape));
  const std::size_t width = static_cast<std::size_t>(shape.back()), rows = values.size() / width;
  if (starts.size() != rows + 1 || columns.size() != packed.size()) throw Damaged();
  for (std::size_t row = 0; row < rows; ++row) {
    if (starts[row] < 0 || starts[row] > starts[row + 1] ||
        starts[row + 1] > static_cast<std::int64_t>(packed.size())) {
      throw Damaged();
    }
    for (auto i = static_cast<std::size_t>(starts[row]);
         i < static_cast<std::size_t>(starts[row + 1]); ++i) {
      if (columns[i] < 0 || columns[i] >= static_cast<std::int64_t>(width)) throw Damaged();
      values[row * width + static_cast<std::size_t>(columns[i])] = packed[i];
    }
  }
  return values;
}

}  // namespace

Table Table::root(std::string_view file) {
  const Table start(file, 0);
  return {file, start.follow(0)};
}

std::uint64_t Table::read(std::size_t at, int bytes) const {
  // Subtracting after the first test avoids a sum that could wrap around.
  if (at > file_.size() || file_.size() - at < static_cast<std::size_t>(bytes)) throw Damaged();
  std::uint64_t value = 0;
  std::memcpy(&value, file_.data() + at, static_cast<std::size_t>(bytes));
  return value;
}

// Offsets count from the place where they are stored. A target of 0 is refused, as it would pass
// for an absent table.
std::size_t Table::follow(std::size_t at) const {
  const std::size_t to = at + read(at, 4);
  if (to == 0 || to >= file_.size()) throw Damaged();
  return to;
}

// A table starts with the signed distance back to its list of places. That list holds its own
// size, the table's size and then 2 bytes for each field, so field 3 lies at 10 and needs a list
// of at least 12 bytes. A shorter list or an offset of 0 means that the field is absent, and the
// result is 0.
std::size_t Table::place_of(int field) const {
  if (!at_) return 0;
  const auto back = static_cast<std::int32_t>(read(at_, 4));
  const std::int64_t list = static_cast<std::int64_t>(at_) - back;
  if (list < 0) throw Damaged();
  const auto places = static_cast<std::size_t>(list);
  const std::size_t entry = 4 + 2 * static_cast<std::size_t>(field);
  if (entry + 2 > read(places, 2)) return 0;
  const std::uint64_t offset = read(places + entry, 2);
  return offset ? at_ + offset : 0;
}

std::pair<std::size_t, std::size_t> Table::list(int field, std::size_t entry) const {
  const std::size_t place = place_of(field);
  if (!place) return {0, 0};
  const std::size_t at = follow(place), count = read(at, 4);
  // Checked before anyone allocates by this count, so a damaged number cannot ask for more entries
  // than the file has room for.
  if (count > (file_.size() - at - 4) / entry) throw Damaged();
  return {at + 4, count};
}

std::int64_t Table::whole(int field, int bytes) const {
  const std::size_t place = place_of(field);
  if (!place) return 0;
  const std::uint64_t value = read(place, bytes);
  // The sign is restored from the width that was read: a single byte 0xFF gives -1.
  return bytes == 1 ? static_cast<std::int8_t>(value) : static_cast<std::int32_t>(value);
}

Table Table::table(int field) const {
  const std::size_t place = place_of(field);
  return {file_, place ? follow(place) : 0};
}

std::vector<Table> Table::tables(int field) const {
  const auto [at, count] = list(field, 4);
  std::vector<Table> tables;
  for (std::size_t i = 0; i < count; ++i) tables.push_back({file_, follow(at + 4 * i)});
  return tables;
}

std::vector<std::int64_t> Table::wholes(int field, int bytes) const {
  const auto [at, count] = list(field, static_cast<std::size_t>(bytes));
  std::vector<std::int64_t> values(count);
  for (std::size_t i = 0; i < count; ++i) {
    const std::uint64_t value = read(at + i * static_cast<std::size_t>(bytes), bytes);
    // Entries of 4 bytes are signed; shorter ones are not, so a 2-byte column can go up to 65535.
    values[i] = bytes == 4 ? static_cast<std::int32_t>(value) : static_cast<std::int64_t>(value);
  }
  return values;
}

std::string_view Table::bytes(int field) const {
  const auto [at, count] = list(field, 1);
  return count ? file_.substr(at, count) : std::string_view();
}

NetFile read_net(std::string_view file) {
  const Table root = Table::root(file);
  struct Kind {
    int number;
    std::string name;
  };
  std::vector<Kind> kinds;
  for (const Table& kind : root.tables(1)) {
    // Numbers that do not fit the old one-byte field are in the wider one, and older files have
    // only the first. The larger of the two is right in both cases.
    kinds.push_back({static_cast<int>(std::max(kind.whole(0, 1), kind.whole(3, 4))),
                     std::string(kind.bytes(1))});
  }
  const auto graphs = root.tables(2);
  if (graphs.empty()) throw Damaged();
  const Table& graph = graphs.front();
  const auto buffers = root.tables(4), tensors = graph.tables(0);
  const auto index = [](std::int64_t value, std::size_t count) {
    if (value < 0 || static_cast<std::size_t>(value) >= count) throw Damaged();
    return static_cast<int>(value);
  };

  NetFile net;
  for (const Table& tensor : tensors) {
    NetFile::Tensor read;
    for (const std::int64_t side : tensor.wholes(0, 4))
      read.shape.push_back(static_cast<int>(side));
    const auto bytes =
        buffers[static_cast<std::size_t>(index(tensor.whole(2, 4), buffers.size()))].bytes(0);
    // A tensor without bytes is one that the net computes; its values stay empty, and that is how
    // constants are told apart later.
    if (!bytes.empty()) {
      read.values = numbers(bytes, tensor.whole(1, 1));
      if (const Table gaps = tensor.table(6)) {
        read.values = without_gaps(read.values, gaps, read.shape);
      }
      if (read.values.size() != count_of(read.shape)) throw Damaged();
    }
    net.tensors.push_back(std::move(read));
  }
  const auto all = [&](const Table& from, int field) {
    std::vector<int> list;
    // A negative number, as for an input that is left out, fails the test in index.
    for (const std::int64_t one : from.wholes(field, 4)) list.push_back(index(one, tensors.size()));
    return list;
  };
  for (const Table& layer : graph.tables(3)) {
    const Kind& kind = kinds[static_cast<std::size_t>(index(layer.whole(0, 4), kinds.size()))];
    NetFile::Layer read{kind.number, kind.name, all(layer, 1), all(layer, 2), layer.table(4)};
    if (read.inputs.empty() || read.outputs.empty()) throw Damaged();
    // The values were already widened or filled when the tensors were read, so such a layer only
    // hands them on to its output. Where two of them follow each other, the file has to list them
    // in that order.
    if (kind.number == kUnpackHalf || kind.number == kFillGaps) {
      const auto& packed = net.tensors[static_cast<std::size_t>(read.inputs[0])];
      auto& plain = net.tensors[static_cast<std::size_t>(read.outputs[0])];
      if (packed.values.empty() || packed.values.size() != count_of(plain.shape)) throw Damaged();
      plain.values = packed.values;
    } else {
      net.layers.push_back(std::move(read));
    }
  }
  const auto inputs = all(graph, 1);
  if (inputs.size() != 1) throw Damaged();
  net.input = inputs[0];
  net.outputs = all(graph, 2);
  return net;
}

}  // namespace matte
