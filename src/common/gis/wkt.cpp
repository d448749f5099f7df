/*
 * Parses well-known text into a tree of keywords, values and child nodes, and searches that tree.
 * One parser walks the text with a single position that all levels of the recursion share, so each
 * level goes on where the inner one stopped. Quotes are dropped on the way, and a text that breaks
 * off still gives the nodes read so far.
 */
#include "common/gis/wkt.h"

#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan {
namespace {

constexpr int mostDepth = 100;  // a damaged text must not exhaust the stack

class WktParser {
 public:
  explicit WktParser(std::string_view text) : text_(text) {}

  // The items up to the closing bracket: nodes into `children`, everything else into `values`.
  void parseItems(std::vector<std::string>& values, std::vector<WktNode>& children, int depth) {
    while (at_ < text_.size()) {
      std::string word = nextWord();
      // The end of the text counts as a closing bracket.
      const char end = at_ < text_.size() ? text_[at_++] : ']';
      if (end == '[' || end == '(') {
        // The reference stays valid during the recursion, which adds to node.children and not to
        // this vector.
        WktNode& node = children.emplace_back(WktNode{std::move(word), {}, {}});
        if (depth < mostDepth) parseItems(node.values, node.children, depth + 1);
        skipBlanks();
        // Without this the comma after a node would be read as an empty value.
        if (at_ < text_.size() && text_[at_] == ',') ++at_;
        continue;
      }
      // Empty items between commas keep their place, so that indexes hold: "A[1,,3]" has three
      // values, "A[]" none.
      if (end == ',' || !word.empty()) values.push_back(std::move(word));
      if (end != ',') return;
    }
  }

 private:
  void skipBlanks() {
    while (at_ < text_.size() && std::string_view(" \t\r\n").find(text_[at_]) != text_.npos) ++at_;
  }

  // Up to a comma or bracket; a text in quotes may hold them.
  std::string nextWord() {
    std::string word;
    // Blanks within quotes stay, except at the ends of the word, which are trimmed.
    bool quoted = false;
    skipBlanks();
    for (; at_ < text_.size(); ++at_) {
      const char c = text_[at_];
      if (c == '"')
        quoted = !quoted;
      else if (!quoted && std::string_view(",[]()").find(c) != std::string_view::npos)
        break;
      else
        word += c;
    }
    return std::string(strTrim(word));
  }

  std::string_view text_;
  std::size_t at_ = 0;
};

}  // namespace

// Depth first: a child is tested before its own children, and these before its next sibling. The
// name is compared with a node's first value, and the result points into this tree.
const WktNode* WktNode::find(std::string_view wanted, std::string_view name) const {
  for (const WktNode& child : children) {
    const bool isNamed =
        name.empty() || (!child.values.empty() && strEqualNoCase(child.values[0], name));
    if (isNamed && strEqualNoCase(child.keyword, wanted)) return &child;
    if (const WktNode* found = child.find(wanted, name)) return found;
  }
  return nullptr;
}

double WktNode::number(std::size_t index, double otherwise) const {
  // The fallback parameter doubles as the target of the reading; an index past the end leaves it
  // unchanged.
  if (index < values.size()) strReadDouble(values[index], otherwise);
  return otherwise;
}

std::vector<WktNode> parseWkt(std::string_view text) {
  std::vector<std::string> values;
  std::vector<WktNode> nodes;
  // Values outside any node are collected only to be dropped.
  WktParser(text).parseItems(values, nodes, 0);
  return nodes;
}

}  // namespace vortan
