#pragma once
#include <cstdint>
#include <filesystem>
#include <memory>
#include <span>
#include <vector>

#include "matte/kernels.h"

namespace matte {

// A net, read once and shared by all threads.
class Net {
 public:
  // Only what leads to outputs of these sizes is computed. Throws Damaged (see net_file.h) for
  // files that are no such net.
  Net(const std::filesystem::path& file, const std::vector<Size>& outputs);
  Net(Net&&) noexcept;
  ~Net();

  Size input() const;

  // What one thread computes with; it may be used for one net only.
  class Scratch {
   public:
    explicit Scratch(const Net& net);
    // To be filled before each run.
    std::span<float> input() { return buffers_.front(); }
    // The outputs in the order in which they were asked for; good until the next run. Where only
    // the first ones are of use, less is computed.
    std::vector<std::span<const float>> run(std::size_t outputs = SIZE_MAX);

   private:
    const Net& net_;
    std::vector<std::vector<float>> buffers_;
    std::vector<float> line_;
  };

 private:
  struct Plan;
  std::unique_ptr<const Plan> plan_;
};

}  // namespace matte
