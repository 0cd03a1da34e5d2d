#include "ovr-hf/html.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-hf/character_names.h"

namespace ovr::hf::html {
namespace {

constexpr auto npos = std::string_view::npos;

using Tags = std::initializer_list<std::string_view>;
bool is_in(std::string_view tag, Tags tags) { return std::ranges::find(tags, tag) != tags.end(); }

bool is_void(std::string_view tag) {
  return is_in(tag, {"area", "base", "br", "col", "embed", "hr", "img", "input", "link", "meta",
                     "param", "source", "track", "wbr"});
}

// Nothing inside these is markup.
bool is_raw(std::string_view tag) {
  return is_in(tag, {"script", "style", "title", "textarea", "xmp", "iframe", "noembed", "noframes",
                     "plaintext"});
}

bool is_foreign(std::string_view tag) { return tag == "svg" || tag == "math"; }

// Whether an open element ends where a new one begins.
bool ends_before(std::string_view open, std::string_view tag) {
  if (open == "li" || open == "option" || open == "tr") return tag == open;
  if (open == "dt" || open == "dd") return is_in(tag, {"dt", "dd"});
  if (open == "td" || open == "th") return is_in(tag, {"td", "th"});
  if (open == "head")
    return !is_in(tag, {"base", "link", "meta", "title", "style", "script", "noscript", "noframes",
                        "template"});
  return open == "p" &&
         is_in(tag,
               {"p",   "div",     "ul",      "ol",      "dl",         "table",      "h1",    "h2",
                "h3",  "h4",      "h5",      "h6",      "section",    "article",    "aside", "main",
                "nav", "header",  "footer",  "figure",  "figcaption", "blockquote", "pre",   "form",
                "hr",  "address", "details", "summary", "fieldset",   "menu"});
}

bool is_letter(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }
bool ends_name(char c) { return is_space(c) || c == '/' || c == '>'; }

std::size_t name_end(std::string_view src, std::size_t at) {
  while (at < src.size() && !ends_name(src[at])) ++at;
  return at;
}

// After the next such text, or the end of the page.
std::size_t after(std::string_view src, std::string_view text, std::size_t from) {
  const auto found = src.find(text, from);
  return found == npos ? src.size() : found + text.size();
}

bool starts_tag(std::string_view src, std::size_t at) {
  return at + 1 < src.size() && is_letter(src[at + 1]);
}
bool starts_end_tag(std::string_view src, std::size_t at) {
  return at + 2 < src.size() && src[at + 1] == '/' && is_letter(src[at + 2]);
}

// Where reading goes on after a "<" that starts no element: behind a comment, a declaration or an
// end tag. Any other "<" is text.
std::size_t after_other(std::string_view src, std::size_t at) {
  const auto rest = src.substr(at);
  if (rest.starts_with("<!-->")) return at + 5;
  if (rest.starts_with("<!--->")) return at + 6;
  if (rest.starts_with("<!--")) return after(src, "-->", at + 4);
  if (rest.starts_with("<![CDATA[")) return after(src, "]]>", at + 9);
  if (rest.size() > 1 && (rest[1] == '!' || rest[1] == '?' || rest[1] == '/'))
    return after(src, ">", at + 2);
  return at + 1;
}

class Parser {
 public:
  explicit Parser(std::string_view src) : src_(src) { doc_.src = src; }

  Doc read() {
    std::size_t at = 0;
    while ((at = src_.find('<', at)) != npos) {
      if (starts_tag(src_, at)) {
        at = start_tag(at);
      } else {
        const std::size_t next = after_other(src_, at);
        if (starts_end_tag(src_, at)) end_tag(at, next);
        at = next;
      }
    }
    while (!open_.empty()) close(src_.size(), src_.size());
    return std::move(doc_);
  }

 private:
  std::string_view src_;
  Doc doc_;
  std::vector<std::size_t> open_;
  std::unordered_map<std::string, std::size_t> open_tags_;  // how many of each are open
  std::size_t foreign_ = 0;                                 // open drawings and formulas

  void push(std::size_t index) {
    const std::string& tag = doc_.nodes[index].tag;
    open_.push_back(index);
    ++open_tags_[tag];
    foreign_ += is_foreign(tag);
  }

  // Ends the innermost open element.
  void close(std::size_t inner_end, std::size_t end) {
    Node& node = doc_.nodes[open_.back()];
    node.inner_end = inner_end;
    node.end = end;
    node.next = doc_.nodes.size();
    --open_tags_[node.tag];
    foreign_ -= is_foreign(node.tag);
    open_.pop_back();
  }

  void end_tag(std::size_t at, std::size_t end) {
    const std::string tag = lower_ascii(src_.substr(at + 2, name_end(src_, at + 2) - at - 2));
    const auto found = open_tags_.find(tag);
    if (found == open_tags_.end() || found->second == 0) return;
    while (doc_.nodes[open_.back()].tag != tag) close(at, at);
    close(at, end);
  }

  std::size_t start_tag(std::size_t at) {
    Node node;
    node.start = at;
    const std::size_t named = name_end(src_, at + 1);
    node.tag = lower_ascii(src_.substr(at + 1, named - at - 1));
    const bool closed = read_attrs(node, named);

    if (!open_.empty() && ends_before(doc_.nodes[open_.back()].tag, node.tag)) close(at, at);
    if (!open_.empty()) node.parent = open_.back();
    const bool foreign = foreign_ > 0 || is_foreign(node.tag);
    const std::size_t index = doc_.nodes.size();
    node.next = index + 1;
    std::size_t go_on = node.open_end;
    bool stays_open = false;
    if (is_void(node.tag) || (closed && foreign)) {
      node.inner_end = node.end = node.open_end;
    } else if (!foreign && is_raw(node.tag)) {
      node.inner_end = raw_end(node.tag, node.open_end);
      node.end = go_on = after(src_, ">", node.inner_end);
    } else {
      stays_open = true;
    }
    doc_.nodes.push_back(std::move(node));
    if (stays_open) push(index);
    return go_on;
  }

  std::size_t raw_end(std::string_view tag, std::size_t from) {
    for (std::size_t at = from; (at = src_.find("</", at)) != npos; at += 2) {
      const std::size_t end = at + 2 + tag.size();
      if (end > src_.size()) break;
      if ((end == src_.size() || ends_name(src_[end])) &&
          lower_ascii(src_.substr(at + 2, tag.size())) == tag)
        return at;
    }
    return src_.size();
  }

  // Reads up to the end of the start tag; true when it closes itself with "/>".
  bool read_attrs(Node& node, std::size_t at) {
    std::unordered_set<std::string> names;  // only of tags with very many
    const auto repeated = [&](const std::string& name) {
      if (node.attrs.size() < 16) return node.has(name);
      if (names.empty())
        for (const Attr& attr : node.attrs) names.insert(attr.name);
      return !names.insert(name).second;
    };
    for (;;) {
      while (at < src_.size() && is_space(src_[at])) ++at;
      const bool closed = src_.substr(at).starts_with("/>");
      if (closed || at >= src_.size() || src_[at] == '>') {
        node.attrs_end = at;
        node.open_end = std::min(src_.size(), at + (closed ? 2 : 1));
        return closed;
      }
      if (src_[at] == '/') {
        ++at;
        continue;
      }
      Attr attr = read_attr(at);
      at = attr.end;
      const bool unclosed = attr.quote && attr.value_span->end == src_.size();
      node.open_value = unclosed || (attr.value_span && !attr.quote && attr.value.empty());
      if (!repeated(attr.name)) node.attrs.push_back(std::move(attr));
    }
  }

  Attr read_attr(std::size_t at) {
    Attr attr;
    attr.start = at++;
    while (at < src_.size() && !ends_name(src_[at]) && src_[at] != '=') ++at;
    attr.name = lower_ascii(src_.substr(attr.start, at - attr.start));
    attr.end = at;
    while (at < src_.size() && is_space(src_[at])) ++at;
    if (at >= src_.size() || src_[at] != '=') return attr;
    ++at;
    while (at < src_.size() && is_space(src_[at])) ++at;
    Span value{at, at};
    if (at < src_.size() && (src_[at] == '"' || src_[at] == '\'')) {
      attr.quote = src_[at];
      value.start = at + 1;
      value.end = std::min(src_.size(), src_.find(attr.quote, value.start));
      attr.end = std::min(src_.size(), value.end + 1);
    } else {
      while (value.end < src_.size() && !is_space(src_[value.end]) && src_[value.end] != '>')
        ++value.end;
      attr.end = value.end;
    }
    attr.value = decode(src_.substr(value.start, value.end - value.start));
    attr.value_span = value;
    return attr;
  }
};

// The character of a reference, by what stands between "&" and ";".
std::optional<char32_t> referred(std::string_view name) {
  if (!name.starts_with('#')) return named_character(name);
  name.remove_prefix(1);
  const bool hex = name.starts_with('x') || name.starts_with('X');
  const auto code = read_whole<std::uint32_t>(name.substr(hex), hex ? 16 : 10);
  if (!code) return std::nullopt;
  const bool none = *code == 0 || (*code >= 0xD800 && *code <= 0xDFFF) || *code > 0x10FFFF;
  return none ? 0xFFFD : static_cast<char32_t>(*code);
}

std::string replaced(std::string_view text, char what, std::string_view with) {
  std::string result;
  result.reserve(text.size());
  for (const char c : text) {
    if (c == what) {
      result += with;
    } else {
      result += c;
    }
  }
  return result;
}

}  // namespace

Doc Doc::parse(std::string_view src) { return Parser(src).read(); }

const Attr* Node::attr_full(std::string_view name) const {
  const auto found = std::ranges::find(attrs, name, &Attr::name);
  return found == attrs.end() ? nullptr : &*found;
}

const std::string* Node::attr(std::string_view name) const {
  const Attr* found = attr_full(name);
  return found ? &found->value : nullptr;
}

std::string_view Node::id() const {
  const std::string* id = attr("id");
  return id ? std::string_view(*id) : std::string_view();
}

bool Node::has_class(std::string_view word) const {
  const std::string* words = attr("class");
  if (!words) return false;
  const std::string_view text = *words;
  for (std::size_t at = 0; (at = text.find(word, at)) != npos; ++at) {
    const std::size_t end = at + word.size();
    if ((at == 0 || is_space(text[at - 1])) && (end == text.size() || is_space(text[end])))
      return true;
  }
  return false;
}

std::vector<std::string_view> texts(const Doc& doc, std::optional<std::size_t> inside) {
  std::vector<std::string_view> runs;
  std::size_t at = inside ? doc.nodes[*inside].open_end : 0;
  const std::size_t end = inside ? doc.nodes[*inside].inner_end : doc.src.size();
  std::size_t node = inside ? *inside + 1 : 0;
  const auto add = [&](std::size_t from, std::size_t to) {
    if (to > from) runs.push_back(doc.src.substr(from, to - from));
  };
  std::size_t begin = at;  // of the text that is being read
  while (at < end && (at = doc.src.find('<', at)) < end) {
    std::size_t next;
    if (node < doc.nodes.size() && doc.nodes[node].start == at) {
      const Node& element = doc.nodes[node];
      const bool hidden = element.tag == "script" || element.tag == "style";
      next = hidden ? element.inner_end : element.open_end;
      node = hidden ? element.next : node + 1;
    } else {
      next = after_other(doc.src, at);
      if (next == at + 1) {  // a "<" that is text
        at = next;
        continue;
      }
    }
    add(begin, at);
    begin = at = next;
  }
  add(begin, end);
  return runs;
}

std::string decode(std::string_view text) {
  constexpr std::size_t kLongest = 32;
  std::string result;
  std::size_t done = 0;
  for (std::size_t at = 0; (at = text.find('&', at)) != npos;) {
    const auto name = text.substr(at + 1, kLongest + 1);
    const std::size_t length = name.find(';');
    const auto character =
        length == npos || length == 0 ? std::nullopt : referred(name.substr(0, length));
    if (!character) {
      ++at;
      continue;
    }
    result += text.substr(done, at - done);
    result += to_utf8(std::u32string_view(&*character, 1));
    done = at += length + 2;
  }
  result += text.substr(done);
  return result;
}

std::string escape_text(std::string_view text) {
  return replaced(replaced(replaced(text, '&', "&amp;"), '<', "&lt;"), '>', "&gt;");
}

std::string escape_attr(std::string_view text, char quote) {
  const std::string safe = replaced(text, '&', "&amp;");
  return quote == '\'' ? replaced(safe, '\'', "&#39;") : replaced(safe, '"', "&quot;");
}

std::optional<Patch> set_attr(std::string_view src, const Node& node, std::string_view name,
                              const std::optional<std::string>& value) {
  const Attr* attr = node.attr_full(name);
  const auto written = [&](std::string_view as) {
    return std::string(as) + "=\"" + escape_attr(*value, '"') + '"';
  };
  const auto before_white = [&](std::size_t at) {
    while (at > node.start + 1 && is_space(src[at - 1])) --at;
    return at;
  };
  if (!attr) {
    if (!value) return std::nullopt;
    // What follows an open value would belong to it.
    const std::size_t at =
        node.open_value ? node.start + 1 + node.tag.size() : before_white(node.attrs_end);
    return Patch{at, at, ' ' + written(name)};
  }
  if (!value) {
    // `a="1"b="2"` needs the white space before `a` when only `b` stays.
    const bool apart = attr->end >= src.size() || ends_name(src[attr->end]);
    return Patch{apart ? before_white(attr->start) : attr->start, attr->end, ""};
  }
  if (*value == attr->value) return std::nullopt;
  if (attr->quote)
    return Patch{attr->value_span->start, attr->value_span->end, escape_attr(*value, attr->quote)};
  return Patch{attr->start, attr->end, written(src.substr(attr->start, attr->name.size()))};
}

std::vector<Patch> small_names(const Doc& doc) {
  std::vector<Patch> patches;
  for (const Node& node : doc.nodes) {
    for (const Attr& attr : node.attrs) {
      const auto written = doc.src.substr(attr.start, attr.name.size());
      if (written == attr.name) continue;
      // Drawings have names like "viewBox", which mean nothing in small letters.
      if ((written[0] >= 'A' && written[0] <= 'Z') || attr.name.starts_with("data-")) {
        patches.push_back({attr.start, attr.start + attr.name.size(), attr.name});
      }
    }
  }
  return patches;
}

Result<std::string> apply(std::string_view src, std::vector<Patch> patches) {
  std::ranges::stable_sort(patches, {}, [](const Patch& p) { return std::pair(p.start, p.end); });
  std::string result;
  result.reserve(src.size() + 64);
  std::size_t done = 0;
  for (const Patch& patch : patches) {
    if (patch.start < done || patch.end < patch.start || patch.end > src.size())
      return fail("Two changes touch the same place in the file.");
    result += src.substr(done, patch.start - done);
    result += patch.text;
    done = patch.end;
  }
  result += src.substr(done);
  return result;
}

}  // namespace ovr::hf::html
