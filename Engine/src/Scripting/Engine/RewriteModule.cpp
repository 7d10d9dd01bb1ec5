#include "Scripting/Engine/RewriteModule.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <optional>
#include <vector>

#include "Scripting/ExportKeyword.h"

namespace zadaradud {
namespace {

constexpr std::array<std::string_view, 18> kHandlerNames = {"init",
                                                            "update",
                                                            "applyUserProperties",
                                                            "applyGeneralSettings",
                                                            "resizeScreen",
                                                            "cursorClick",
                                                            "cursorDown",
                                                            "cursorEnter",
                                                            "cursorLeave",
                                                            "cursorMove",
                                                            "cursorUp",
                                                            "mediaPlaybackChanged",
                                                            "mediaPropertiesChanged",
                                                            "mediaStatusChanged",
                                                            "mediaTimelineChanged",
                                                            "mediaThumbnailChanged",
                                                            "animationEvent",
                                                            "destroy"};

constexpr std::array<std::string_view, 14> kWordsBeforeAValue = {"in",     "of",     "do",     "new",       "case",
                                                                 "void",   "else",   "throw",  "yield",     "await",
                                                                 "return", "typeof", "delete", "instanceof"};

bool IsBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

// A place in the source, from which the pieces of a statement are taken.
struct Reader {
  std::string_view source;
  std::size_t at;

  char Next() const { return at < source.size() ? source[at] : '\0'; }
  bool Sees(std::string_view text) const { return source.substr(at).starts_with(text); }

  Reader& SkipBlanks() {
    while (IsBlank(Next())) ++at;
    return *this;
  }
  bool Take(std::string_view text) {
    if (!Sees(text)) return false;
    at += text.size();
    return true;
  }
  std::string_view ReadWord() {
    const std::size_t start = at;
    while (IsIdentifierCharacter(Next())) ++at;
    return source.substr(start, at - start);
  }
  std::optional<std::string_view> ReadQuoted() {
    if (Next() != '\'' && Next() != '"') return std::nullopt;
    const std::size_t start = at + 1, end = source.find(Next(), start);
    if (end == source.npos) return std::nullopt;
    at = end + 1;
    return source.substr(start, end - start);
  }
  std::optional<std::string_view> ReadFromClause() {
    return SkipBlanks().Take("from") ? SkipBlanks().ReadQuoted() : std::nullopt;
  }
};

std::string QuoteForScript(std::string_view text) {
  std::string quoted = "'";
  for (const char c : text) {
    if (c == '\'' || c == '\\') quoted += '\\';
    if (c != '\n' && c != '\r') quoted += c;
  }
  return quoted + "'";
}

// "a, b as c }" gives the pattern "{a, b: c}".
std::optional<std::string> ReadImportedNames(Reader& reader) {
  std::string pattern = "{";
  while (!reader.SkipBlanks().Take("}")) {
    const std::string_view imported = reader.ReadWord();
    std::string_view local = imported;
    if (Reader renamed = reader.SkipBlanks(); renamed.Take("as") && IsBlank(renamed.Next())) {
      local = renamed.SkipBlanks().ReadWord();
      reader = renamed.SkipBlanks();
    }
    if (imported.empty() || local.empty()) return std::nullopt;
    pattern.append(pattern.size() > 1 ? ", " : "").append(imported);
    if (local != imported) pattern.append(": ").append(local);
    reader.Take(",");
  }
  return pattern + "}";
}

// What stands for the statement whose word "import" the reader has behind it.
std::optional<std::string> ParseImport(Reader& reader) {
  if (reader.SkipBlanks().ReadQuoted()) return ";";

  std::optional<std::string> declared;
  const bool named = reader.Take("{");
  if (named) {
    declared = ReadImportedNames(reader);
  } else if (reader.Take("*")) {
    if (reader.SkipBlanks().Take("as")) declared = reader.SkipBlanks().ReadWord();
  } else if (const std::string_view word = reader.ReadWord(); word != "type") {
    declared = word;
  }
  if (!declared || declared->empty()) return std::nullopt;
  const std::optional<std::string_view> module = reader.ReadFromClause();
  if (!module) return std::nullopt;
  return "var " + *declared + (named ? " = __zvNamed(" : " = __zvNs(") + QuoteForScript(*module) + ");";
}

// Walks over the code, and passes over comments, strings, templates and regular expressions whole.
class Rewriter {
 public:
  explicit Rewriter(std::string_view source) : source_(source), lastClosingBrace_(source.rfind('}')) {
    out_.reserve(source.size() + 64);
  }

  std::string Run() && {
    while (at_ < source_.size()) {
      if (IsIdentifierCharacter(source_[at_]))
        Word();
      else
        Punctuation();
    }
    return std::move(out_.append(source_.substr(copied_)));
  }

 private:
  static constexpr char kValue = ')';  // as the last significant character: a slash behind it divides

  void Word() {
    // A blank beyond ASCII reads as part of a word, and the keyword may stand right behind one.
    const std::size_t start = at_;
    for (; at_ < source_.size() && IsIdentifierCharacter(source_[at_]); ++at_)
      if (ExportKeywordAt(source_, at_)) return Export();
    word_ = source_.substr(start, at_ - start);
    lastSignificant_ = word_.back();
    if (word_ == "import" && (start == 0 || source_[start - 1] != '.')) Import(start);
  }

  void Import(std::size_t start) {
    Reader reader{source_, at_};
    const std::optional<std::string> replacement = ParseImport(reader);
    if (!replacement) return;
    const std::size_t next = source_.find_first_not_of(" \t", reader.at);
    Replace(start, next != source_.npos && source_[next] == ';' ? next + 1 : reader.at, *replacement);
  }

  void Export() {
    const std::size_t afterKeyword = at_ + std::string_view("export").size();
    Reader reader = Reader{source_, afterKeyword}.SkipBlanks();
    if (reader.Next() == '{' && lastClosingBrace_ != source_.npos && lastClosingBrace_ > reader.at) {
      const std::size_t afterList = source_.find('}', reader.at) + 1;
      reader.at = afterList;
      Replace(at_, reader.ReadFromClause() ? reader.at : afterList, ";");
    } else if (reader.ReadWord() == "default") {
      const std::size_t afterDefault = reader.at;
      reader.SkipBlanks();
      const bool declares = reader.Sees("function") || reader.Sees("class") || reader.Sees("async");
      Replace(at_, afterDefault, declares ? "" : "var __zvDefault =");
    } else {
      Replace(at_, afterKeyword, "");
    }
  }

  void Replace(std::size_t start, std::size_t end, std::string_view replacement) {
    out_.append(source_.substr(copied_, start - copied_)).append(replacement);
    out_.append(std::ranges::count(source_.substr(start, end - start), '\n'), '\n');
    at_ = copied_ = end;
    lastSignificant_ = ';';
  }

  void Punctuation() {
    const char c = source_[at_++];
    if (c == '/' && Take('*')) return SkipPast(source_.find("*/", at_), 2);
    if (c == '/' && Take('/')) return SkipPast(source_.find_first_of("\r\n", at_), 1);
    if (c == '/' && ExpectsAValue()) return SkipRegularExpression();
    if (c == '\'' || c == '"') return SkipString(c);
    if (c == '`') return SkipTemplateText();
    if (c == '{') ++braceDepth_;
    if (c == '}') --braceDepth_;
    if (c == '}' && !substitutions_.empty() && substitutions_.back() == braceDepth_) {
      substitutions_.pop_back();
      return SkipTemplateText();
    }
    if (!IsBlank(c)) lastSignificant_ = c;
  }

  bool ExpectsAValue() const {
    if (IsIdentifierCharacter(lastSignificant_)) return std::ranges::count(kWordsBeforeAValue, word_) > 0;
    return lastSignificant_ != ')' && lastSignificant_ != ']' && lastSignificant_ != '}';
  }

  bool Take(char c) {
    if (at_ >= source_.size() || source_[at_] != c) return false;
    ++at_;
    return true;
  }

  void SkipPast(std::size_t found, std::size_t length) {
    at_ = found == source_.npos ? source_.size() : found + length;
  }

  // Up to and with the first character that ends the literal; an escaped one never does.
  template <class Ends>
  void SkipLiteral(Ends ends) {
    lastSignificant_ = kValue;
    while (at_ < source_.size()) {
      const char c = source_[at_++];
      if (c == '\\')
        ++at_;
      else if (ends(c))
        return;
    }
  }

  void SkipString(char quote) {
    SkipLiteral([quote](char c) { return c == quote || c == '\n'; });
  }

  void SkipRegularExpression() {
    SkipLiteral([inClass = false](char c) mutable {
      if (c == '[' || c == ']') inClass = c == '[';
      return (c == '/' && !inClass) || c == '\n';
    });
  }

  void SkipTemplateText() {
    SkipLiteral([this](char c) {
      if (c != '$' || !Take('{')) return c == '`';
      substitutions_.push_back(braceDepth_++);
      lastSignificant_ = '{';
      return true;
    });
  }

  const std::string_view source_;
  const std::size_t lastClosingBrace_;
  std::string out_;
  std::size_t at_ = 0;
  std::size_t copied_ = 0;  // the source before this is in out_
  std::string_view word_;   // the last one
  char lastSignificant_ = '\0';
  std::ptrdiff_t braceDepth_ = 0;
  std::vector<std::ptrdiff_t> substitutions_;  // the depth outside each "${" that is open
};

}  // namespace

std::string RewriteModule(std::string_view source) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  if (source.starts_with(kByteOrderMark)) source.remove_prefix(kByteOrderMark.size());
  return Rewriter(source).Run();
}

std::string WrapScript(std::string_view rewritten) {
  // The inner function lets the script declare the names of the parameters, as in "export let scriptProperties". In a
  // mere block, a variable and a function could not share a name.
  std::string text =
      "(function(thisLayer,thisObject,thisScene,createScriptProperties,scriptProperties,__zvNs,__zvNamed,__zvHooks){"
      "return function(){__zvHooks.wid=function(){try{return __workshopId}catch(__zvE){return undefined}};";
  text.append(rewritten).append("\n;return{");
  for (const std::string_view name : kHandlerNames)
    text.append(name).append(":typeof ").append(name).append("==='function'?").append(name).append(":void 0,");
  text.pop_back();
  return text + "}}()})";
}

}  // namespace zadaradud
