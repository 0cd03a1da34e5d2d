#include "ovr-hf/edit.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "ovr-core/json.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-hf/css.h"
#include "ovr-hf/html.h"
#include "ovr-hf/item_change.h"
#include "ovr-hf/model.h"

namespace ovr::hf::edit {
namespace {

// A page while a list of edits changes it. It is read anew only when an edit needs to see what an
// earlier one did, so that a long list costs little more than one edit.
class Page {
 public:
  Page(std::string_view text, const model::Files& files) : files_(files), now_(text) { read(); }
  Page(const Page&) = delete;

  // The ids of the items that changed; none when everything was so already.
  Result<std::vector<std::string>> change(const Edit& edit) {
    const model::Item* item = find(edit.target);
    if (!patches_.empty() && (!item || has_changed(*item))) {
      if (auto read = read_again(); !read) return fail(read.error());
      item = find(edit.target);
    }
    if (!item) return fail("There is no element with the id “" + edit.target + "” in this video.");
    auto change = change_item({doc_, model_, timeline_}, *item, item->id != edit.target, edit.set);
    if (!change) {
      if (patches_.empty()) return fail(change.error());
      // The reason may lie in what the page was before.
      if (auto read = read_again(); !read) return fail(read.error());
      return this->change(edit);
    }
    if (change->patches.empty()) return std::vector<std::string>();
    std::vector<std::string> ids = {item->id};
    if (edit.set.contains("text")) {
      // A section is called by its words.
      for (const model::Item& other : model_.items) {
        const std::size_t end = doc_.nodes[other.element].next;
        if (other.element < item->element && item->element < end) ids.push_back(other.id);
      }
    }
    for (const std::size_t element : elements_of(*item)) changed_.insert(element);
    std::ranges::move(change->patches, std::back_inserter(patches_));
    if (change->moves_others) {
      const model::Model before = std::move(model_);
      if (auto read = read_again(); !read) return fail(read.error());
      add_moved(before, ids);
    } else if (change->times) {
      timeline_.move(model_, *item->timing_element, *change->times);
    }
    if (change->reshapes) {
      if (auto read = read_again(); !read) return fail(read.error());
      item = find(edit.target);
      ids[0] = item ? item->id : "";
    }
    return ids;
  }

  Result<std::string> text() { return html::apply(now_, std::move(patches_)); }

 private:
  const model::Files& files_;
  std::string_view now_;  // the caller's text, then our own
  std::string text_;
  html::Doc doc_;
  model::Model model_;
  Timeline timeline_;
  std::vector<html::Patch> patches_;         // since the page was read
  std::unordered_set<std::size_t> changed_;  // elements that they change

  void read() {
    doc_ = html::Doc::parse(now_);
    model_ = model::build_doc(doc_, files_);
    timeline_ = Timeline(doc_, model_, files_);
  }

  // Moving something leaves the elements as they are, so that items stay at their places.
  void add_moved(const model::Model& before, std::vector<std::string>& ids) const {
    for (std::size_t i = 0; i < std::min(before.items.size(), model_.items.size()); ++i) {
      const model::Item &was = before.items[i], &is = model_.items[i];
      // What is always there lasts as long as the video, which is told by itself.
      const bool longer = !is.free && was.duration != is.duration;
      if (was.start != is.start || was.until != is.until || longer) ids.push_back(is.id);
    }
  }

  Result<void> read_again() {
    auto text = this->text();
    if (!text) return fail(text.error());
    patches_.clear();
    changed_.clear();
    text_ = std::move(*text);
    now_ = text_;
    read();
    return {};
  }

  const model::Item* find(const std::string& target) const {
    const auto& items = model_.items;
    auto found = std::ranges::find(items, target, &model::Item::id);
    if (found == items.end()) found = std::ranges::find(items, target, &model::Item::block);
    return found == items.end() ? nullptr : &*found;
  }

  static std::vector<std::size_t> elements_of(const model::Item& item) {
    std::vector<std::size_t> elements = {item.element};
    if (item.text_element) elements.push_back(*item.text_element);
    if (item.timing_element) elements.push_back(*item.timing_element);
    if (item.alone) elements.push_back(*item.line_element);
    return elements;
  }

  bool has_changed(const model::Item& item) const {
    return std::ranges::any_of(elements_of(item),
                               [&](std::size_t element) { return changed_.contains(element); });
  }
};

// Edits in a row that set different things about one item, as one edit each: that saves reading the
// page between them. Times stay apart, since each has to fit by itself.
std::vector<Edit> merged(const std::vector<Edit>& edits) {
  const auto times = [](const Edit& edit) {
    return edit.set.contains("start") || edit.set.contains("duration");
  };
  std::vector<Edit> list;
  for (const Edit& edit : edits) {
    Edit* last = list.empty() ? nullptr : &list.back();
    const bool joins = last && last->target == edit.target && !(times(*last) && times(edit)) &&
                       std::ranges::none_of(edit.set.items(), [&](const auto& entry) {
                         return last->set.contains(entry.key());
                       });
    if (joins) {
      last->set.update(edit.set);
    } else {
      list.push_back(edit);
    }
  }
  return list;
}

}  // namespace

Result<std::vector<Edit>> parse_edits(const Json& edits) {
  if (!edits.is_array()) return fail("No changes were sent.");
  std::vector<Edit> list;
  for (const Json& entry : edits) {
    Edit edit;
    edit.target = trim_text(s(entry, "target"));
    if (edit.target.empty()) return fail("A change does not say which element it is for.");
    const Json* set = member(entry, "set");
    if (!set || !set->is_object()) return fail("A change does not say what to set.");
    edit.set = *set;
    list.push_back(std::move(edit));
  }
  return list;
}

bool needs_version(const std::vector<Edit>& edits) {
  return std::ranges::any_of(edits, [](const Edit& edit) {
    return edit.target.size() > 1 && edit.target[0] == '@' &&
           edit.target.find_first_not_of("0123456789", 1) == std::string::npos;
  });
}

Result<Applied> apply_all(const std::string& text, const std::vector<Edit>& edits,
                          const model::Files& files) {
  Applied applied;
  std::unordered_set<std::string> known;
  if (edits.empty()) return Applied{text, {}};
  Page page(text, files);
  for (const Edit& edit : merged(edits)) {
    auto ids = page.change(edit);
    if (!ids) return fail(ids.error());
    for (std::string& id : *ids) {
      if (!id.empty() && known.insert(id).second) applied.touched.push_back(std::move(id));
    }
  }
  auto changed = page.text();
  if (!changed) return fail(changed.error());
  applied.text = std::move(*changed);
  return applied;
}

}  // namespace ovr::hf::edit
