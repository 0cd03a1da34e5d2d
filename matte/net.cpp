/*
 * Turns a net that read_net has taken apart into a flat list of steps, and runs that list on
 * buffers handed out beforehand. Net's constructor asks Planner for the steps that lead to the
 * wanted outputs; Planner checks the shapes against what the kernels can do, folds borders and
 * activations into neighbouring steps and refuses what does not fit with Damaged. The constructor
 * then swaps tensor numbers for buffer numbers, so a run needs no lookups. The Plan is const once
 * made and can be shared, while each Scratch owns the buffers that one thread writes to.
 */
#include "matte/net.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <map>
#include <optional>

#include "matte/net_file.h"

namespace matte {
namespace {

// The numbers that the file gives to kinds of layers.
enum Kind {
  kAdd = 0,
  kMeanOfAll = 1,
  kJoin = 2,
  kConvolution = 3,
  kDepthwise = 4,
  kSpreadDepth = 5,
  kLogistic = 14,
  kLargest = 17,
  kProduct = 18,
  kRelu = 19,
  kNewShape = 22,
  kEnlarge = 23,
  kBorder = 34,
  kMean = 40,
  kHardSwish = 117
};
// This layer is known by its name; take compares the name before it looks at the number.
constexpr const char* kEnlargingConvolution = "Convolution2DTransposeBias";

// One call of a kernel. Planner fills `in` and `out` with tensor numbers, and Net's constructor
// replaces them with buffer numbers, so which of the two they mean depends on the stage.
struct Step {
  // The order matters: everything up to Add has a kernel that applies `then` itself, and take
  // tests for that with `<= Step::Add`.
  enum Do {
    Convolve,
    ConvolveToOne,
    Depthwise,
    Add,
    Apply,
    Scale,
    Mean,
    Largest,
    Enlarge,
    Spread,
    Widen,
    Join
  };
  Do what;
  std::vector<int> in;
  int out = 0;
  Size from, to;
  Window window = {};
  // Packed in groups of kGroup columns for Convolve, with the bias filled up to match; as they
  // stand in the file for the other kinds.
  std::vector<float> weights = {}, bias = {};
  Then then = Then::Nothing;
  std::vector<std::size_t> parts = {};  // values of each input that is joined
};

void require(bool good) {
  if (!good) throw Damaged();
}

// Reads a shape from its end, and dimensions that are left out count as 1: {1, 256, 144, 3} is 256
// x 144 with 3 channels, {1, 10, 4} is one row of 10 pixels, {64} is one pixel with 64 channels.
// With two or more dimensions the first one has to be 1, as the kernels take one picture at a
// time.
Size size_of(const std::vector<int>& shape) {
  require(!shape.empty() && shape.size() <= 4 && (shape.size() == 1 || shape[0] == 1));
  Size size{1, 1, shape.back()};
  if (shape.size() >= 3) size.width = shape[shape.size() - 2];
  if (shape.size() == 4) size.height = shape[1];
  require(size.height > 0 && size.width > 0 && size.channels > 0 && size.values() < (1u << 26));
  return size;
}

// Only none (0), Relu (1) and Relu6 (3) have a counterpart here; another number, such as 2, makes
// the net unusable rather than wrong.
Then then_of(std::int64_t number) {
  require(number == 0 || number == 1 || number == 3);
  return number == 0 ? Then::Nothing : number == 1 ? Then::Relu : Then::Relu6;
}

}  // namespace

struct Net::Plan {
  std::vector<Step> steps;
  std::vector<std::size_t> buffers;                      // the values that each has to hold
  std::vector<int> outputs;                              // buffers
  // Counted in steps, not as an index: an output made by step 4 has the value 5, so it can serve
  // directly as the length of the part of the list to run.
  std::vector<std::size_t> output_values, output_steps;  // the steps after which each is there
  Size input;
  std::size_t line = 0;
};

namespace {

// Makes the steps of the layers that lead to the wanted outputs.
class Planner {
 public:
  // Counts the readers of each tensor over all layers of the file, even those that are dropped
  // later. The count can thus be too high, which merely keeps an activation as a step of its own.
  explicit Planner(NetFile file) : file_(std::move(file)) {
    for (const auto& layer : file_.layers) {
      for (const int tensor : layer.inputs) ++uses_[tensor];
    }
  }

  // Walks the layers from last to first and keeps those that make something needed, whose inputs
  // then become needed too. This relies on the file listing a layer after those that it reads
  // from. The kept layers are then taken in file order, which also fills same_, so source gives
  // final answers only after this call.
  std::vector<Step> steps(const std::vector<int>& wanted) {
    std::vector<bool> needed(file_.tensors.size());
    for (const int tensor : wanted) needed[place(tensor)] = true;
    std::vector<const NetFile::Layer*> layers;
    for (auto layer = file_.layers.rbegin(); layer != file_.layers.rend(); ++layer) {
      if (std::ranges::none_of(layer->outputs, [&](int out) { return needed[place(out)]; }))
        continue;
      for (const int tensor : layer->inputs) needed[place(tensor)] = true;
      layers.push_back(&*layer);
    }
    for (auto layer = layers.rbegin(); layer != layers.rend(); ++layer) take(**layer);
    return std::move(steps_);
  }

  // The tensor whose values stand for those of another.
  int source(int tensor) const {
    const auto same = same_.find(tensor);
    return same == same_.end() ? tensor : same->second;
  }
  Size size(int tensor) const { return size_of(file_.tensors[place(tensor)].shape); }

 private:
  static std::size_t place(int tensor) { return static_cast<std::size_t>(tensor); }
  const std::vector<float>& values(int tensor) const { return file_.tensors[place(tensor)].values; }

  // Turns one layer into a step, or into none where a note in borders_ or same_ is enough.
  void take(const NetFile::Layer& layer) {
    const int in = layer.inputs[0], out = layer.outputs[0];
    const Size from = size(in), to = size(out);
    const auto same_size = [&] { require(from == to); };
    const auto add_step = [&](Step::Do what, Then then = Then::Nothing) -> Step& {
      // A border that is only noted has no values of its own, and convolution alone knows how to
      // take it in. Another layer that reads it first is refused here.
      require(!borders_.contains(in));
      steps_.push_back(
          {.what = what, .in = {source(in)}, .out = out, .from = from, .to = to, .then = then});
      return steps_.back();
    };
    if (layer.name == kEnlargingConvolution) return enlarging_convolution(layer, from, to);
    switch (layer.kind) {
      case kConvolution:
      case kDepthwise:
        return convolution(layer, to);
      case kBorder: {
        const auto& amounts = values(layer.inputs.at(1));
        if (to.channels > from.channels) {  // empty channels behind those that are there
          require(to == Size(from.height, from.width, to.channels) && amounts.size() == 8 &&
                  amounts[6] == 0);
          add_step(Step::Widen);
          return;
        }
        // The eight amounts are pairs of before and after for picture, row, column and channel, so
        // {0, 0, 1, 1, 2, 2, 0, 0} gives top 1 and left 2. No step is made: the convolution that
        // follows shifts its windows instead. What is added at the bottom and right shows only in
        // the size of its output.
        require(amounts.size() == 8 && amounts[0] == 0 && amounts[1] == 0 && amounts[6] == 0 &&
                amounts[7] == 0 && amounts[2] >= 0 && amounts[4] >= 0);
        borders_[out] = {in, static_cast<int>(amounts[2]), static_cast<int>(amounts[4])};
        return;
      }
      case kNewShape:
        // A new shape leaves the values in their order, so the new tensor is just another name for
        // the old buffer. Storing source(in) instead of `in` keeps chains of names one link long,
        // which is all that source follows.
        require(from.values() == to.values() && !borders_.contains(in));
        same_[out] = source(in);
        return;
      case kRelu:
      case kHardSwish:
      case kLogistic: {
        same_size();
        const Then then = layer.kind == kRelu        ? Then::Relu
                          : layer.kind == kHardSwish ? Then::HardSwish
                                                     : Then::Logistic;
        // Nobody else sees what the step before has made, so that step does it.
        if (!steps_.empty() && steps_.back().out == source(in) && uses_[in] == 1 &&
            steps_.back().then == Then::Nothing && steps_.back().what <= Step::Add) {
          steps_.back().then = then;
          same_[out] = source(in);
        } else {
          add_step(Step::Apply, then);
        }
        return;
      }
      case kAdd: {
        // An activation works value by value, so no size may change.
        same_size();
        const int other = layer.inputs.at(1);
        // The second summand has to be computed by the net; a constant one would have no buffer to
        // read from.
        require(size(other) == to && values(other).empty());
        add_step(Step::Add, then_of(layer.options.whole(0, 1))).in.push_back(source(other));
        return;
      }
      case kProduct: {
        same_size();
        const int factors = layer.inputs.at(1);
        require(size(factors) == Size(1, 1, to.channels) && values(factors).empty());
        add_step(Step::Scale).in.push_back(source(factors));
        return;
      }
      case kMeanOfAll:
      case kMean:
        require(to == Size(1, 1, from.channels));
        add_step(Step::Mean);
        return;
      case kLargest:
        require(from == Size(2 * to.height, 2 * to.width, to.channels));
        add_step(Step::Largest);
        return;
      case kEnlarge:
        require(to == Size(2 * from.height, 2 * from.width, from.channels) &&
                layer.options.whole(3, 1) == 1);
        add_step(Step::Enlarge);
        return;
      case kSpreadDepth:
        require(to == Size(2 * from.height, 2 * from.width, from.channels / 4) &&
                from.channels % 4 == 0);
        add_step(Step::Spread);
        return;
      case kJoin: {
        std::size_t total = 0;
        Step& step = add_step(Step::Join);
        // add_step has already put the first input in; the loop adds all of them, in order and
        // with their lengths.
        step.in.clear();
        for (const int part : layer.inputs) {
          // With a height of 1 and equal channels, joining along the width is the same as laying
          // the values of the parts one behind the other, which is how run does it.
          require(size(part).height == 1 && size(part).channels == to.channels);
          total += size(part).values();
          step.parts.push_back(size(part).values());
          step.in.push_back(source(part));
        }
        require(total == to.values());
        return;
      }
      default:
        throw Damaged();
    }
  }

  // Handles both kinds of convolution. The weights lie as [output channel][y][x][input channel]; a
  // depthwise layer has 1 in the first place and its channels in the last.
  void convolution(const NetFile::Layer& layer, const Size& to) {
    const bool depthwise = layer.kind == kDepthwise;
    int in = layer.inputs[0];
    require(layer.inputs.size() == 3);
    const auto& weights = file_.tensors[place(layer.inputs[1])];
    const auto& bias = values(layer.inputs[2]);
    const auto step = layer.options.whole(1, 4);
    require(weights.shape.size() == 4 && !weights.values.empty() && step >= 1 && step <= 4 &&
            layer.options.whole(2, 4) == step);
    Window window{weights.shape[1], weights.shape[2], static_cast<int>(step)};
    const bool same = layer.options.whole(0, 1) == 0;
    Size from = size(in);
    if (const auto border = borders_.find(in); border != borders_.end()) {
      // The noted border takes the place of automatic padding, so both together are refused. The
      // input and its size become those from before the border.
      require(!same);
      window.top = border->second.top;
      window.left = border->second.left;
      in = border->second.source;
      from = size(in);
    } else if (same) {
      // Automatic padding splits what the windows need beyond the picture, with the odd one going
      // behind. For a side of 256 and a window of 3, step 1 needs 255 + 3 - 256 = 2, so 1 lies
      // before; step 2 with 128 outputs needs 254 + 3 - 256 = 1, so 0 lie before.
      const auto before = [&](int out, int length, int side) {
        return std::max(0, (out - 1) * window.step + length - side) / 2;
      };
      window.top = before(to.height, window.height, from.height);
      window.left = before(to.width, window.width, from.width);
    }
    require(weights.shape[3] == from.channels &&
            weights.shape[0] == (depthwise ? 1 : to.channels) &&
            bias.size() == static_cast<std::size_t>(to.channels) && window.height <= 16 &&
            window.width <= 16 && (!depthwise || to.channels == from.channels));
    // These are the limits that convolve_depthwise states for its windows and channel groups.
    require(!depthwise || (window.height == window.width && from.channels % 8 == 0 &&
                           (window.height == 3 || window.height == 5)));
    // Such a window takes each pixel to exactly one pixel, so their numbers have to agree.
    if (window.height == 1 && window.width == 1 && window.step == 1) {
      require(to.pixels() == from.pixels());
    }
    Step made{.what = depthwise          ? Step::Depthwise
                      : to.channels == 1 ? Step::ConvolveToOne
                                         : Step::Convolve,
              .in = {source(in)},
              .out = layer.outputs[0],
              .from = from,
              .to = to,
              .window = window,
              .weights = weights.values,
              .bias = bias,
              .then = then_of(layer.options.whole(depthwise ? 4 : 3, 1))};
    // The kernels for one output channel and for depthwise layers read plain weights.
    if (made.what == Step::Convolve) pack_weights(made, to.channels);
    steps_.push_back(std::move(made));
  }

  // Each pixel becomes 2 x 2: as many channels first, which are then spread.
  void enlarging_convolution(const NetFile::Layer& layer, const Size& from, const Size& to) {
    const auto& weights = file_.tensors[place(layer.inputs.at(1))];
    const auto& bias = values(layer.inputs.at(2));
    // With one output channel, the 2 x 2 weights are four lists of input channels, which is
    // exactly the layout of four columns that pack reads.
    require(weights.shape == std::vector<int>{to.channels, 2, 2, from.channels} &&
            to.channels == 1 && bias.size() == 1 &&
            to == Size(2 * from.height, 2 * from.width, 1) &&
            weights.values.size() == 4 * static_cast<std::size_t>(from.channels));
    // Tensors of the file are numbered from 0, so a negative number cannot meet one of them, and
    // each output gives another: 7 becomes -8.
    const int between = -1 - layer.outputs[0];  // a place of its own
    Step first{.what = Step::Convolve,
               .in = {source(layer.inputs[0])},
               .out = between,
               .from = from,
               .to = {from.height, from.width, 4},
               .weights = weights.values,
               .bias = std::vector<float>(4, bias[0])};
    pack_weights(first, 4);
    steps_.push_back(first);
    steps_.push_back({.what = Step::Spread,
                      .in = {between},
                      .out = layer.outputs[0],
                      .from = first.to,
                      .to = to});
  }

  // A window is treated as one long row: 3 x 3 over 16 channels gives a depth of 144. The bias
  // grows with zeros to whole groups, from 24 to 32 for example, to match the filled-up columns of
  // the weights.
  static void pack_weights(Step& step, int columns) {
    const int depth = step.window.height * step.window.width * step.from.channels;
    std::vector<float> packed(packed_size(depth, columns));
    pack(step.weights.data(), depth, columns, packed.data());
    step.weights = std::move(packed);
    step.bias.resize(static_cast<std::size_t>((columns + kGroup - 1) / kGroup * kGroup));
  }

  struct Border {
    int source, top, left;
  };
  NetFile file_;
  std::map<int, int> uses_, same_;
  std::map<int, Border> borders_;
  std::vector<Step> steps_;
};

}  // namespace

// The values that a step keeps beside its input and its output.
static std::size_t line_size(const Step& step) {
  const Window& window = step.window;
  const auto area = static_cast<std::size_t>(window.height) * step.from.channels;
  // All windows of one output row, each with its full area.
  if (step.what == Step::Convolve) return area * window.width * step.to.width;
  if (step.what != Step::Depthwise) return 0;
  // One line spans all windows of a row: 64 outputs with step 2 and a width of 5 need 63 * 2 + 5 =
  // 131 pixels.
  return area * ((step.to.width - 1) * window.step + window.width);
}

// Reads the file, plans the steps and assigns the buffers. A file that cannot be opened gives an
// empty text, which read_net refuses as Damaged.
Net::Net(const std::filesystem::path& path, const std::vector<Size>& outputs) {
  std::ifstream stream(path, std::ios::binary);
  const std::string text{std::istreambuf_iterator<char>(stream), {}};
  NetFile file = read_net(text);
  // Both are taken out before the file is moved into the planner.
  const int input = file.input;
  const std::vector<int> offered = file.outputs;
  auto plan = std::make_unique<Plan>();
  Planner planner(std::move(file));
  plan->input = planner.size(input);
  std::vector<int> wanted;
  for (const Size& size : outputs) {
    // An output is found by its size alone; of several with the same size the first one counts.
    const auto found =
        std::ranges::find_if(offered, [&](int tensor) { return planner.size(tensor) == size; });
    require(found != offered.end());
    wanted.push_back(*found);
  }
  plan->steps = planner.steps(wanted);

  // A buffer is used again once nobody reads its values any more.
  std::map<int, std::size_t> last_use;
  for (std::size_t i = 0; i < plan->steps.size(); ++i) {
    for (const int tensor : plan->steps[i].in) last_use[tensor] = i;
  }
  // This index lies behind the last step, so the buffer of a wanted output is not given away and
  // its values survive to the end of the run.
  for (const int tensor : wanted) last_use[planner.source(tensor)] = plan->steps.size();
  std::map<int, int> buffer_of{{input, 0}};
  std::map<int, std::size_t> made_after;
  // Buffer 0 is the input and is kept out of the reuse below, so it keeps exactly the size that a
  // caller has to fill.
  plan->buffers.push_back(plan->input.values());
  std::vector<int> free;
  for (std::size_t i = 0; i < plan->steps.size(); ++i) {
    Step& step = plan->steps[i];
    if (free.empty()) {
      free.push_back(static_cast<int>(plan->buffers.size()));
      plan->buffers.push_back(0);
    }
    // The output gets its buffer before those of the inputs are released, so a step does not write
    // over what it is still reading.
    const int out = free.back();
    free.pop_back();
    std::size_t& values = plan->buffers[static_cast<std::size_t>(out)];
    // A shared buffer has to hold the largest of its tensors.
    values = std::max(values, step.to.values());
    plan->line = std::max(plan->line, line_size(step));
    buffer_of[step.out] = out;
    made_after[step.out] = i + 1;
    std::vector<int> tensors = step.in;
    for (int& tensor : step.in) {
      const auto known = buffer_of.find(tensor);
      // Fails for inputs that no step has made, such as constants or a border that was only noted.
      require(known != buffer_of.end());
      tensor = known->second;
    }
    step.out = out;
    // A step may read one tensor twice, as in x + x. Without this its buffer would be released
    // twice and later be given to two tensors at once.
    std::ranges::sort(tensors);
    tensors.erase(std::ranges::unique(tensors).begin(), tensors.end());
    for (const int tensor : tensors) {
      if (last_use[tensor] == i && buffer_of[tensor] != 0) free.push_back(buffer_of[tensor]);
    }
  }
  for (const int tensor : wanted) {
    require(buffer_of.contains(planner.source(tensor)));
    plan->outputs.push_back(buffer_of[planner.source(tensor)]);
    plan->output_steps.push_back(made_after[planner.source(tensor)]);
    plan->output_values.push_back(planner.size(tensor).values());
  }
  plan_ = std::move(plan);
}

// Defined here because Plan has to be complete where a unique_ptr to it may be destroyed.
Net::Net(Net&&) noexcept = default;
Net::~Net() = default;

Size Net::input() const { return plan_->input; }

// Keeps a reference to the net, which has to outlive it, and allocates everything that run needs
// for its steps.
Net::Scratch::Scratch(const Net& net) : net_(net), line_(net.plan_->line) {
  for (const std::size_t values : net.plan_->buffers) buffers_.emplace_back(values);
}

std::vector<std::span<const float>> Net::Scratch::run(std::size_t wanted) {
  const Plan& plan = *net_.plan_;
  wanted = std::min(wanted, plan.outputs.size());
  // Steps are in order, so running up to the latest of the wanted outputs also makes all that they
  // depend on.
  const std::size_t steps = std::ranges::max(std::span(plan.output_steps).first(wanted));
  for (const Step& step : std::span(plan.steps).first(steps)) {
    const auto in = [&](std::size_t i) {
      return buffers_[static_cast<std::size_t>(step.in[i])].data();
    };
    float* out = buffers_[static_cast<std::size_t>(step.out)].data();
    const float *weights = step.weights.data(), *bias = step.bias.data();
    const Size &from = step.from, &to = step.to;
    switch (step.what) {
      case Step::Convolve:
        convolve(in(0), from, step.window, weights, bias, step.then, out, to, line_.data());
        break;
      case Step::ConvolveToOne:
        convolve_to_one(in(0), from, step.window, weights, bias[0], step.then, out, to);
        break;
      case Step::Depthwise:
        convolve_depthwise(in(0), from, step.window, weights, bias, step.then, out, to,
                           line_.data());
        break;
      case Step::Add:
        add(in(0), in(1), to.values(), step.then, out);
        break;
      case Step::Apply:
        apply(in(0), to.values(), step.then, out);
        break;
      case Step::Scale:
        scale_channels(in(0), to.pixels(), to.channels, in(1), out);
        break;
      case Step::Mean:
        mean(in(0), from.pixels(), from.channels, out);
        break;
      case Step::Largest:
        shrink_to_largest(in(0), to, out);
        break;
      case Step::Enlarge:
        enlarge_twice(in(0), from, out);
        break;
      case Step::Spread:
        spread_depth(in(0), to, out);
        break;
      case Step::Widen:
        widen(in(0), from, to.channels, out);
        break;
      case Step::Join:
        for (std::size_t i = 0; i < step.in.size(); ++i) {
          const std::size_t values = step.parts[i];
          // copy_n returns the end of what it wrote, which is where the next part begins.
          out = std::copy_n(in(i), values, out);
        }
        break;
    }
  }
  std::vector<std::span<const float>> outputs;
  for (std::size_t i = 0; i < wanted; ++i) {
    const auto& buffer = buffers_[static_cast<std::size_t>(plan.outputs[i])];
    outputs.emplace_back(buffer.data(), plan.output_values[i]);
  }
  return outputs;
}

}  // namespace matte
