#pragma once
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// The tables of a net's file. It comes from outside: every place is tested before it is read, and
// `Damaged` is thrown where something leads out of the file.
namespace matte {

struct Damaged {};

class Table {
 public:
  static Table root(std::string_view file);

  // Fields have numbers; one that is not there reads as 0, empty or no table.
  std::int64_t whole(int field, int bytes) const;
  Table table(int field) const;
  std::vector<Table> tables(int field) const;
  std::vector<std::int64_t> wholes(int field, int bytes) const;  // unsigned when shorter than 4
  std::string_view bytes(int field) const;
  explicit operator bool() const { return at_ != 0; }

 private:
  Table(std::string_view file, std::size_t at) : file_(file), at_(at) {}

  std::uint64_t read(std::size_t at, int bytes) const;
  std::size_t place_of(int field) const;  // 0: not there
  std::size_t follow(std::size_t at) const;
  // Where the entries of a list begin, and how many there are.
  std::pair<std::size_t, std::size_t> list(int field, std::size_t entry) const;

  std::string_view file_;
  std::size_t at_;
};

// What a file says of its net, with all weights as plain numbers.
struct NetFile {
  struct Tensor {
    std::vector<int> shape;
    std::vector<float> values;  // of a weight
  };
  struct Layer {
    int kind = 0;
    std::string name;  // of a kind without a number
    std::vector<int> inputs, outputs;
    Table options;
  };
  std::vector<Tensor> tensors;
  std::vector<Layer> layers;  // without those that only unpack weights
  int input = 0;
  std::vector<int> outputs;
};
NetFile read_net(std::string_view file);

}  // namespace matte
