#include "backend/Depth.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "backend/Words.h"
#include "source/Characters.h"

namespace xlat::backend::depth {
namespace {

constexpr std::uint32_t kStatementCost = 3;
constexpr std::uint32_t kBracketCost = 3;
constexpr std::uint32_t kBraceCost = 4;

bool is_neutral(char c) { return std::string_view("\"'#$@\\`").find(c) != std::string_view::npos || (c & 0x80); }

std::string_view take_name(std::string_view text, std::size_t& at) {
  const std::size_t start = at;
  while (at < text.size() && characters::continues_name(text[at])) ++at;
  return text.substr(start, at - start);
}

void skip_number(std::string_view text, std::size_t& at) {
  const bool is_hexadecimal = text.substr(at, 2) == "0x" || text.substr(at, 2) == "0X";
  while (at < text.size() && (characters::continues_name(text[at]) || text[at] == '.')) {
    const bool is_exponent = !is_hexadecimal && (text[at] == 'e' || text[at] == 'E');
    ++at;
    if (is_exponent && at < text.size() && (text[at] == '+' || text[at] == '-')) ++at;
  }
}

std::uint32_t less(std::uint32_t from, std::uint32_t amount) { return from - std::min(from, amount); }

struct Level {
  std::uint32_t base = 0;
  std::uint32_t operators = 0;
  std::uint32_t statements = 0;
  std::uint32_t pending_do = 0;
};

class StackScan {
 public:
  explicit StackScan(std::string_view text) : text_(text) {}

  std::uint32_t run() {
    std::size_t at = 0;
    while (skip_blanks_and_comments(text_, at), at < text_.size()) {
      const char c = text_[at];
      if (characters::begins_name(c)) {
        name(take_name(text_, at));
      } else if (characters::is_digit(c) ||
                 (c == '.' && !after_operand_ && at + 1 < text_.size() && characters::is_digit(text_[at + 1]))) {
        skip_number(text_, at);
        after(false);
      } else {
        ++at;
        character(c, at);
      }
    }
    return most_;
  }

 private:
  void add(std::uint32_t& counter, std::uint32_t cost) {
    counter += cost;
    current_ += cost;
    most_ = std::max(most_, current_);
  }
  void drop(std::uint32_t& counter) {
    current_ = less(current_, counter);
    counter = 0;
  }
  void after(bool operand, bool statement = false, bool is_else = false) {
    after_operand_ = operand;
    after_statement_ = statement;
    after_else_ = is_else;
  }

  void name(std::string_view word) {
    Level& level = levels_.back();
    if (word == "if") {
      if (!after_else_) add(level.statements, kStatementCost);
    } else if (word == "for" || word == "switch" || word == "else") {
      add(level.statements, kStatementCost);
    } else if (word == "do") {
      add(level.pending_do, kStatementCost);
    } else if (word == "while") {
      if (after_statement_ && level.pending_do != 0) {
        level.pending_do = less(level.pending_do, kStatementCost);
        current_ = less(current_, kStatementCost);
      } else {
        add(level.statements, kStatementCost);
      }
    }
    after(true, false, word == "else");
  }

  void character(char c, std::size_t next) {
    switch (c) {
      case '(':
      case '[':
      case '{':
        levels_.emplace_back();
        add(levels_.back().base, c == '{' ? kBraceCost : kBracketCost);
        return after(false);
      case ')':
      case ']':
      case '}':
        if (levels_.size() > 1) {
          const Level& level = levels_.back();
          current_ = less(current_, level.base + level.operators + level.statements + level.pending_do);
          levels_.pop_back();
        }
        if (c == '}') end_statement(next);
        return after(true, c == '}');
      case ',':
      case ';':
        drop(levels_.back().operators);
        if (c == ';') end_statement(next);
        return after(false, c == ';');
      default:
        if (!is_neutral(c)) add(levels_.back().operators, 1);
        return after(false);
    }
  }

  // An "else" goes on with the statement that seems to end.
  void end_statement(std::size_t next) {
    skip_blanks_and_comments(text_, next);
    if (take_name(text_, next) != "else") drop(levels_.back().statements);
  }

  std::string_view text_;
  std::vector<Level> levels_{1};
  std::uint32_t current_ = 0;
  std::uint32_t most_ = 0;
  bool after_operand_ = false;
  bool after_statement_ = false;
  bool after_else_ = false;
};

struct StructMeasure {
  std::uint32_t depth = 0;
  std::uint32_t size = 0;
};

// The largest depth and the largest size of the structures that the text defines.
StructMeasure measure_structs(std::string_view text) {
  StructMeasure most;
  if (text.find("struct") == text.npos) return most;
  const std::vector<std::string_view> words = words_of(text, "{},;");
  std::unordered_map<std::string_view, StructMeasure> known;
  const auto defines = [&](std::size_t i) {
    return words[i] == "struct" && i + 2 < words.size() && characters::begins_name(words[i + 1][0]) &&
           words[i + 2] == "{";
  };
  for (std::size_t i = 0; i < words.size(); ++i) {
    if (!defines(i)) continue;
    StructMeasure measure{1, 0};
    std::uint32_t member_size = 1;
    // A definition holds no other one, so each word is looked at once.
    for (std::size_t word = i + 3; word < words.size() && words[word] != "}" && !defines(word); ++word) {
      if (words[word] == "," || words[word] == ";") measure.size = std::min(measure.size + member_size, 1u << 30);
      if (words[word] == ";") member_size = 1;
      const auto found = known.find(words[word]);
      if (found == known.end()) continue;
      measure.depth = std::max(measure.depth, found->second.depth + 1);
      member_size = found->second.size;
    }
    known[words[i + 1]] = measure;
    most = {std::max(most.depth, measure.depth), std::max(most.size, measure.size)};
  }
  return most;
}

}  // namespace

std::uint32_t stack_cost(std::string_view text) { return StackScan(text).run(); }

std::uint32_t struct_depth(std::string_view text) { return measure_structs(text).depth; }

std::uint32_t struct_size(std::string_view text) { return measure_structs(text).size; }

std::uint32_t longest_chain(std::string_view text) {
  constexpr std::uint32_t kIndexCost = 256;
  struct Row {
    std::uint32_t commas = 0;
    std::uint32_t indices = 0;
  };
  std::vector<Row> rows{1};  // by open bracket
  std::uint32_t longest = 0;
  char last = 0;
  std::size_t at = 0;
  while (skip_blanks_and_comments(text, at), at < text.size()) {
    const char c = text[at++];
    Row& row = rows.back();
    if (last == ']') row.indices = c == '[' ? row.indices + 1 : 0;
    if (c == ',') ++row.commas;
    if (c == ';') row.commas = 0;
    longest = std::max({longest, row.commas, row.indices * kIndexCost});
    if (c == '(' || c == '[' || c == '{') rows.emplace_back();
    if ((c == ')' || c == ']' || c == '}') && rows.size() > 1) rows.pop_back();
    last = c;
  }
  return longest;
}

}  // namespace xlat::backend::depth
