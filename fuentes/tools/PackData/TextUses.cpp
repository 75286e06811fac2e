/*
 * Checks that references to translated texts lead to texts that exist, and that a comment beside
 * them tells a reader which text is meant. There is one entry for each kind of file: sources,
 * descriptions in XML, and data, where only existence is checked. Uses reads a file line by line
 * and collects references with their line; Source adds the parsing of C++ that finds numbers in
 * code and assigns comments to statements. Both kinds of comment are judged by Tell, which
 * compares words with the English text. Collected uses must be cleared after each check, or they
 * would be held against the next comment.
 */
#include <algorithm>
#include <charconv>
#include <regex>

#include "files/translations/TIdiomaDef.h"
#include "tools/PackData/Texts.h"

namespace {

// ---- What is fixed about commands and fields

struct Command {
    int id;
    const char* name;  // in English
};
// Takes only the number and English name from each row; the macro drops the rest.
constexpr Command kCommands[] = {
#define COMMAND(constant, id, name, ...) {id, name},
#include "commands/commands.def"
#undef COMMAND
};
// The command with this number needs neither a translated name nor a comment.
constexpr int kSeparator = 10;

// Either a text of a section or a literal. With both pointers null there is no name that a comment
// would have to quote.
struct FieldName {
    const char *section = nullptr, *literal = nullptr;
    int text = 0;
};
constexpr FieldName T(const char* section, int text) { return {section, nullptr, text}; }
constexpr FieldName L(const char* literal) { return {nullptr, literal, 0}; }
constexpr FieldName kNoName;

struct Field {
    int number;
    FieldName name;
};
constexpr Field kFields[] = {
#define FIELD(constant, number, name, ...) {number, name},
#include "elements/fields/fields.def"
#undef FIELD
};

// ---- Words

bool OfWord(char c) {
    // Bytes from 0x80 up count as letters, so that accented letters in UTF-8 don't split a word.
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c & 0x80;
}

// The start may lie behind the end of the text; the name is empty then.
std::string_view NameAt(std::string_view t, size_t at) {
    size_t end = at;
    while (end < t.size() && OfWord(t[end])) ++end;
    return t.substr(std::min(at, t.size()), end - at);
}

// In small letters, without placeholders such as %s and the marks of keys.
std::vector<std::string> Words(std::string_view t) {
    // The last word is the one being built, hence the empty one at the start and the removal at
    // the end. "&Open %s\nfile", with the escape as written in source, gives "open" and "file":
    // "&" is dropped without splitting, while the placeholder and the escape end a word.
    std::vector<std::string> words(1);
    for (size_t i = 0; i < t.size(); ++i) {
        if (t[i] == '&') continue;
        if (t[i] == '%') {
            // Skips flags, width and precision up to the letter, so "%1$s" and "%.2f" vanish
            // whole. A plain percent sign before a blank only ends the word.
            const size_t letter = t.find_first_not_of("0123456789$.-+#*l", i + 1);
            if (letter < t.size() && OfWord(t[letter])) i = letter;
        } else if (t[i] == '\\') {
            ++i;
        } else if (OfWord(t[i]) || t[i] == '\'') {
            words.back() += t[i] >= 'A' && t[i] <= 'Z' ? char(t[i] + 32) : t[i];
            continue;
        }
        if (!words.back().empty()) words.emplace_back();
    }
    if (words.back().empty()) words.pop_back();
    return words;
}

// The part must stand in the words in one piece and in the same order. An empty part is never
// held.
bool Holds(const std::vector<std::string>& words, const std::vector<std::string>& part) {
    return !part.empty() && !std::ranges::search(words, part).empty();
}

// What a comment quotes of a text: all, or its first words.
std::string Quoted(const std::string& text) {
    constexpr size_t kLongest = 45;
    std::string t;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '&') continue;
        // An escaped quote becomes ', because a " would end the quotation that Tell looks for.
        // Other escapes such as \n become a blank.
        if (text[i] == '\\' && i + 1 < text.size())
            t += text[++i] == '"' ? '\'' : ' ';
        else
            t += text[i];
    }
    if (t.size() <= kLongest) return t;
    // Cuts at a blank no later than position 42, which leaves room for the three dots within 45.
    return t.substr(0, t.find_last_of(' ', kLongest - 3)) + "...";
}

// Whether the comments quote a part of the text that one knows it by, or say all of it.
bool Tell(std::string_view comments, const std::string& text) {
    const std::vector<std::string> words = Words(text);
    // A text without words has nothing to quote. The whole text counts even without quotation
    // marks.
    if (words.empty() || Holds(Words(comments), words)) return true;
    for (size_t i = comments.find('"'); i != comments.npos;) {
        const size_t end = comments.find('"', i + 1);
        if (end == comments.npos) break;
        std::string_view quote = comments.substr(i + 1, end - i - 1);
        // Tries each piece between dots by itself. For the text "Save the map", the quote "Save
        // the..." passes with two words, but "Save..." doesn't: a single word is enough only if
        // the text has no more.
        for (size_t dots; !quote.empty(); quote.remove_prefix(std::min(dots + 3, quote.size()))) {
            dots = std::min(quote.find("..."), quote.size());
            const std::vector<std::string> part = Words(quote.substr(0, dots));
            if ((part.size() > 1 || part.size() == words.size()) && Holds(words, part)) return true;
        }
        i = comments.find('"', end + 1);
    }
    return false;
}

// ---- Uses

struct Use {
    int line;
    char section;
    int number;
};

class Uses {
public:
    Uses(Packing& p, const Texts& all, const Path& file) : p_(p), all_(all), file_(file) {}

    template <class F>
    void ForLines(F use) {
        // The lines given to the callback are views into this string and end with it, so what is
        // kept must be copied.
        const std::string text = p_.Read(file_);
        for (std::string_view rest = text; !rest.empty();) {
            const size_t end = std::min(rest.find('\n'), rest.size());
            // Counted before the call, so that uses and errors within it carry the right line,
            // beginning with 1.
            ++line;
            use(rest.substr(0, end));
            rest.remove_prefix(std::min(end + 1, rest.size()));
        }
    }

    // The references such as "{H12}"; in sources only between quotes: elsewhere the same may begin a value.
    void References(std::string_view t, bool onlyQuoted) {
        const char* const end = t.data() + t.size();
        bool quoted = false;
        for (size_t i = 0; i + 2 < t.size(); ++i) {
            if (t[i] == '"') quoted = !quoted;
            if (t[i] != '{' || (onlyQuoted && !quoted) || t[i + 1] < 'A' || t[i + 1] > 'Z') continue;
            int number;
            const auto r = std::from_chars(t.data() + i + 2, end, number);
            // The number must be followed at once by the closing brace: "{H12}" is text 12 of
            // section H, while "{H12,3}" is no reference.
            if (r.ec == std::errc() && r.ptr != end && *r.ptr == '}') Add(t[i + 1], number);
        }
    }

    // Stores only texts that exist, which is why English can look them up without a check. The "?"
    // of an unknown section must leave first, since it would give an index below 0.
    void Add(char section, int number) {
        if (section == '?') return;
        if (all_[size_t(section - 'A')].contains(number)) return uses.push_back({line, section, number});
        const std::string name = TIdiomaDef::SectionName(section);
        Error(name.empty() ? std::string("there is no section ") + section
                           : "data/idioma/" + name + ".txt has no text " + std::to_string(number));
    }

    const std::string& English(const Use& use) const {
        return all_[size_t(use.section - 'A')].at(use.number).byLanguage[0];
    }

    // Without a line given, the error belongs to the line being read. Lines begin with 1, so 0 is
    // free to mean that.
    void Error(const std::string& text, int at = 0) { p_.Error(file_, at ? at : line, text); }

    std::vector<Use> uses;
    int line = 0;

private:
    // These are references: the packing, texts and path must outlive the object.
    Packing& p_;
    const Texts& all_;
    const Path& file_;
};

// ---- Sources

class Source {
public:
    Source(Packing& p, const Texts& all, const Path& file)
        : found_(p, all, file), table_(file.extension() == ".def") {}

    void Check() {
        found_.ForLines([&](std::string_view line) { Line(line); });
        // The file may end without anything that closes its last statement.
        EndStatement();
    }

private:
    void Line(std::string_view line) {
        const size_t first = line.find_first_not_of(" \t");
        // A blank or preprocessor line ends the statement, so a comment above it doesn't count for
        // the code below.
        if (first == line.npos || line[first] == '#') return EndStatement();
        Split(line);
        const size_t last = bare_.find_last_not_of(" \t");
        if (last == bare_.npos) return;  // a comment belongs to what follows
        Names();
        // Must come before CommandRow, which takes the row's text from the references found here.
        found_.References(code_, true);
        if (table_ && code_.find("(CMD_") != code_.npos) CommandRow();
        // Counted without the contents of quotes, so a bracket in a string changes nothing.
        for (const char c : bare_) {
            open_ += c == '(' || c == '[' || c == '{';
            open_ -= c == ')' || c == ']' || c == '}';
            blocks_ += c == '{';
            blocks_ -= c == '}';
        }
        // Forgets the names whose block has just closed. One made at depth 2 goes when the depth
        // falls to 1.
        std::erase_if(sections_, [&](const auto& s) { return s.second.block > blocks_; });
        const char end = bare_[last];
        // A "{" after a blank or "(" opens a block and ends the statement; one right after a name,
        // as in "Point{", begins values that belong to it. A comma ends it only outside of
        // brackets, so each element of a list needs its own comment. In a table the end of the
        // line is enough.
        const bool block = end == '{' && (last == 0 || bare_[last - 1] == ' ' || bare_[last - 1] == '(');
        if (end == ';' || end == '}' || end == ':' || block || (open_ <= 0 && (table_ || end == ',')))
            EndStatement();
    }

    // Into its code, the same with blanks between quotes, and its comment.
    void Split(std::string_view line) {
        // Both strings keep the same length, so a position in one holds for the other. The line
        // f("a;b") becomes f("   ") in bare_, with the quotes left in place.
        code_ = bare_ = "";
        char quote = 0;
        for (size_t i = 0; i < line.size(); ++i) {
            const char c = line[i];
            // Within quotes "//" is text, as in an address, and begins no comment.
            if (!quote && line.substr(i, 2) == "//") {
                comments_.append(line.substr(i + 2)).append(1, '\n');
                return;
            }
            code_ += c;
            bare_ += quote && c != quote ? ' ' : c;
            if (quote && c == '\\' && i + 1 < line.size())
                code_ += line[++i], bare_ += ' ';
            else if (quote)
                quote = c == quote ? 0 : quote;
            else if (c == '"' || (c == '\'' && (i == 0 || !OfWord(line[i - 1]))))
                quote = c;
        }
    }

    void Names() {
        for (size_t i = 0; i < bare_.size(); ++i) {
            if (!OfWord(bare_[i])) continue;
            const std::string_view name = NameAt(bare_, i);
            const size_t after = i + name.size();
            // The name of the section is quoted and thus blank in bare_, so it is read from code_.
            // Numbers then starts at the comma behind the closing quote.
            if (name == "T" && code_.substr(after, 2) == "(\"") {
                const std::string_view section = NameAt(code_, after + 2);
                Numbers(after + 2 + section.size() + 1, TIdiomaDef::Section(section).Letter);
            } else if (const auto known = sections_.find(name); known != sections_.end()) {
                if (after < bare_.size() && (bare_[after] == '[' || bare_[after] == '('))
                    Numbers(after, known->second.letter);
            } else if ((name == "PtrIdiomaDef" || name == "TIdiomaDefGPS") && after + 2 < bare_.size()) {
                // Steps over the "->" or "::" to the name of the section.
                i = after + 2;
                const std::string_view section = NameAt(bare_, i);
                // A name in C++ can't begin with a digit, hence the other spelling of this
                // section.
                const char letter = TIdiomaDef::Section(section == "Section3D" ? "3D" : section).Letter;
                const char next = i + section.size() < bare_.size() ? bare_[i + section.size()] : ' ';
                if (letter != '?' && (next == '[' || next == '('))
                    Numbers(i + section.size(), letter);
                else if (letter != '?' && next != '.')
                    Alias(after - name.size(), letter);
                i += section.size();
                continue;
            }
            i = after;
        }
    }

    // The numbers in the brackets that begin here, or after this comma: one, or those that a question chooses
    // from.
    void Numbers(size_t begin, char section) {
        // Starts at depth 1, as if within the bracket, and stops at its partner, or at the end of
        // the line if that comes first.
        size_t end = begin + 1;
        for (int depth = 1; end < bare_.size(); ++end) {
            depth += bare_[end] == '(' || bare_[end] == '[';
            depth -= bare_[end] == ')' || bare_[end] == ']';
            if (depth == 0) break;
        }
        // In "big ? 12 : 13" it finds 12 and 13: the colon is only looked at, not consumed, so it
        // can begin the next match. "i + 5" gives nothing and is reported.
        static const std::regex chosen(R"re((?:^|[?:]) *(\d+) *(?=$|:))re");
        const std::string index = bare_.substr(begin + 1, end - begin - 1);
        std::sregex_iterator i(index.begin(), index.end(), chosen), none;
        if (i == none)
            found_.Error(
                "nobody sees which text this is: name it by its number, or hold it as TIdiomaDefGPS::" +
                std::string(TIdiomaDef::SectionName(section)) + "(number)");
        for (; i != none; ++i) found_.Add(section, std::stoi((*i)[1]));
    }

    // "texts = PtrIdiomaDef->Menu;": the name stands for the section in the rest of its block.
    void Alias(size_t owner, char letter) {
        // Walks back from the section's owner over blanks to a "=" and then to the name before it.
        // Without the "=" nothing is remembered.
        const size_t equals = bare_.find_last_not_of(' ', owner - 1);
        if (owner == 0 || equals == bare_.npos || bare_[equals] != '=') return;
        const size_t last = bare_.find_last_not_of(' ', equals - 1);
        size_t first = last;
        while (first > 0 && OfWord(bare_[first - 1])) --first;
        sections_[std::string(NameAt(bare_, first))] = {letter, blocks_};
    }

    // COMMAND(constant, id, "English name", "{H12}", ...
    void CommandRow() {
        // The groups are the number, the English name with its escapes as written, and the
        // translated name, which may be empty.
        static const std::regex row(R"re(\(CMD_\w+, (\d+), "((?:[^"\\]|\\.)*)", "([^"]*)")re");
        std::smatch parts;
        if (!std::regex_search(code_, parts, row))
            return found_.Error("this row isn't as the head of the file has it");
        const int id = std::stoi(parts[1]);
        // The text number is only a suggestion, 2012 for command 12; another existing text is
        // accepted.
        if (parts[3].length() == 0 && id != kSeparator)
            found_.Error("a command needs a translated name: \"{H" + std::to_string(2000 + id) +
                         "}\" and that text");
        if (found_.uses.empty()) return;
        const std::string& text = found_.English(found_.uses.back());
        if (parts[2] != text) found_.Error("the text's English name is \"" + text + "\"");
        // The row shows the English name itself, so EndStatement must not ask for a comment as
        // well.
        found_.uses.clear();
    }

    // All comments gathered since the last end serve all uses of the statement. Errors name the
    // line of the use, which may lie above the current one. The depth of blocks and the known
    // names live on.
    void EndStatement() {
        for (const Use& use : found_.uses)
            if (const std::string& text = found_.English(use); !Tell(comments_, text))
                found_.Error("a comment must say which text this is: // \"" + Quoted(text) + "\"", use.line);
        found_.uses.clear();
        comments_ = "";
        open_ = 0;
    }

    struct Section {
        char letter;
        int block;
    };

    Uses found_;
    const bool table_;
    std::string code_, bare_, comments_;
    int open_ = 0, blocks_ = 0;  // brackets since the statement's begin, and blocks since the file's
    // The comparison with less<> allows a lookup by string_view without making a string.
    std::map<std::string, Section, std::less<>> sections_;
};

}  // namespace

void CheckTextsOfSource(Packing& p, const Texts& all, const Path& file) { Source(p, all, file).Check(); }

// Judges each line by itself, so the comment must stand on the same line as its tag.
void CheckTextsOfDescription(Packing& p, const Texts& all, const Path& file) {
    static const std::regex kCommand("<Item .*\\bid=\"(\\d+)\""), kField("<Property .*\\bfield=\"(\\d+)\"");
    Uses found(p, all, file);
    found.ForLines([&](std::string_view line) {
        const size_t tag = line.find_first_not_of(" \t");
        if (tag == line.npos || line[tag] != '<') return;  // within a comment of several lines
        const size_t begin = std::min(line.find("<!--"), line.size());
        // The added quotes make the whole comment one quotation for Tell, so that a few words of a
        // long text are enough.
        const std::string code(line.substr(0, begin)), comment = '"' + std::string(line.substr(begin)) + '"';
        std::vector<std::string> texts;
        std::smatch number;
        found.References(code, false);
        for (const Use& use : found.uses) texts.push_back(found.English(use));
        found.uses.clear();
        // An item with its own name attribute needs no comment for its command. Unknown commands
        // are passed over, unknown fields reported.
        if (code.find(" name=") == code.npos && std::regex_search(code, number, kCommand)) {
            const Command* c = std::ranges::find(kCommands, std::stoi(number[1]), &Command::id);
            if (c != std::end(kCommands) && c->id != kSeparator) texts.push_back(c->name);
        } else if (std::regex_search(code, number, kField)) {
            const Field* f = std::ranges::find(kFields, std::stoi(number[1]), &Field::number);
            if (f == std::end(kFields)) return found.Error("there is no field " + number[1].str());
            if (f->name.literal) texts.push_back(f->name.literal);
            if (f->name.section) {
                // Goes through Add, so that a field whose text is missing is reported too.
                found.Add(TIdiomaDef::Section(std::string_view(f->name.section)).Letter, f->name.text);
                for (const Use& use : found.uses) texts.push_back(found.English(use));
                found.uses.clear();
            }
        }
        for (const std::string& text : texts)
            if (!Tell(comment, text))
                found.Error("a comment must say which text this is: <!-- " + Quoted(text) + " -->");
    });
}

void CheckTextsOfData(Packing& p, const Texts& all, const Path& file) {
    Uses found(p, all, file);
    found.ForLines([&](std::string_view line) { found.References(line, false); });
}
