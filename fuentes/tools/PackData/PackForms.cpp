/*
 * Checks form descriptions line by line against the tables of the form grammar, and packs them
 * unchanged, together with drawings converted to bitmaps. A scan of the sources first collects the
 * declared handlers and the base classes of the forms. Then one checker for each description walks
 * down its nested objects, sharing the present line and the line counter among its methods, so
 * that each error carries the line reached. Errors are reported to the packing, and checking goes
 * on where that makes sense.
 */
#include <algorithm>
#include <map>

#include "tools/PackData/PackData.h"
#include "tools/PackData/XmlSource.h"
#include "vcl/forms/FormGrammar.h"

// Packs the form descriptions of data/dfm into dfm.zip, with the pictures of the standard buttons. The
// program reads a description leniently and would show a form without some of its controls, so all that it
// would pass over is an error here.

namespace {

// Also takes off the carriage return of files with Windows line ends. A text of blanks only gives
// an empty view.
std::string_view Trim(std::string_view t) {
    const size_t first = t.find_first_not_of(" \t\r");
    return first == t.npos ? "" : t.substr(first, t.find_last_not_of(" \t\r") - first + 1);
}

// "-12" passes; "", "-", "+5" and "1.5" don't. The size of the number isn't checked.
bool IsNumber(std::string_view t) {
    if (t.starts_with('-')) t.remove_prefix(1);
    return !t.empty() && t.find_first_not_of("0123456789") == t.npos;
}

// A field such as &dfm::NumberKey::key says which member of a row to compare; without one the
// table consists of bare words.
template <class Table, class Field = std::identity>
bool Has(const Table& table, std::string_view word, Field field = {}) {
    return std::ranges::find(table, word, field) != std::end(table);
}

// The identifier that stands at this place, after blanks.
std::string Word(std::string_view t, size_t from) {
    // With nothing but blanks left, the start is clamped to the end and the result is empty. If
    // the identifier runs to the end of the text, the count becomes huge and substr cuts it.
    constexpr auto kLetters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_";
    from = std::min(t.find_first_not_of(" \n", from), t.size());
    return std::string(t.substr(from, t.find_first_not_of(kLetters, from) - from));
}

// Which handlers the forms declare, "TForm_Datum::BotOkClick", and from which class each form derives.
class Declared {
public:
    explicit Declared(Packing& p) {
        for (const Path& file : p.Sources()) {
            const std::string text = p.Read(file);
            constexpr std::string_view kQuote = "\"T", kDerived = "class T", kBase = ": public T";
            // Finds string literals that begin with a T and have "::" right after the first
            // identifier. The search is textual, so a name put together from pieces or by a macro
            // isn't found.
            for (size_t i = 0; (i = text.find(kQuote, i)) != text.npos; ++i) {
                const std::string form = Word(text, i + 1);
                const size_t colons = i + 1 + form.size();
                if (text.compare(colons, 2, "::") == 0)
                    handlers_.insert(form + "::" + Word(text, colons + 2));
            }
            for (size_t i = 0; (i = text.find(kDerived, i)) != text.npos; ++i) {
                // Stopping at the first of these three characters keeps a forward declaration,
                // "class TForm_A;", from taking the base of a class further down. The offsets
                // below step back by one because the T of the search text belongs to the name.
                const size_t colon = text.find_first_of(":;{", i);
                if (colon != text.npos && text.compare(colon, kBase.size(), kBase) == 0)
                    bases_[Word(text, i + kDerived.size() - 1)] = Word(text, colon + kBase.size() - 1);
            }
        }
    }
    // A handler may be declared for a base class, so the search climbs from the form upwards. Ten
    // steps at most, which also ends it should the collected names form a ring.
    bool Has(std::string form, std::string_view handler) const {
        for (int depth = 0; depth < 10; ++depth) {
            if (handlers_.contains(form + "::" + std::string(handler))) return true;
            const auto base = bases_.find(form);
            if (base == bases_.end()) return false;
            form = base->second;
        }
        return false;
    }

private:
    std::set<std::string> handlers_;
    std::map<std::string, std::string> bases_;
};

class Description {
public:
    Description(Packing& p, const Path& file, const Declared& declared)
        : p_(p), file_(file), declared_(declared) {
        // The lines are views into this string, so it must neither change nor move once they are
        // taken.
        text_ = p.Read(file);
        for (std::string_view rest = text_; !rest.empty();) {
            const size_t end = std::min(rest.find('\n'), rest.size());
            lines_.push_back(Trim(rest.substr(0, end)));
            // The clamp lets a last line without a newline count, while a newline at the very end
            // adds no empty line.
            rest.remove_prefix(std::min(end + 1, rest.size()));
        }
    }

    // The returned text belongs to this object, so the caller has to copy it while the object
    // lives.
    const std::string& Check() {
        if (text_.starts_with("\xEF\xBB\xBF")) Error("a byte-order mark stands before the text");
        Object(true);
        if (next_ < lines_.size()) {
            // Moves on first, so that the error names the line after the form's end and not the
            // end itself.
            ++next_;
            Error("something follows the form's end");
        }
        return text_;
    }

private:
    // Before the first line is read the counter is 0, but line numbers begin at 1.
    void Error(const std::string& text) { p_.Error(file_, std::max(1, static_cast<int>(next_)), text); }
    void Error(const char* what, std::string_view word) { Error(what + std::string(word)); }

    // The next line; false after an error that leaves no sense in going on.
    bool Next() {
        if (next_ == lines_.size()) {
            Error("the file ends inside an object");
            return false;
        }
        line_ = lines_[next_++];
        if (!line_.empty()) return true;
        Error("an empty line ends the object before it is complete");
        // Nothing more is read after this, and Check doesn't take the remaining lines for
        // something behind the form.
        next_ = lines_.size();
        return false;
    }

    // The outermost object reads its own first line; for a nested one the caller has already put
    // it into line_.
    void Object(bool form) {
        if (form && !Next()) return;
        const dfm::OneLineObject one_line(line_);
        line_ = one_line.head;
        // In "object BotOk: TButton" the blank is at 6 and the colon at 12, which gives the name
        // "BotOk" and the type "TButton".
        const size_t blank = line_.find(' '), colon = line_.find(':');
        if (blank == line_.npos || colon == line_.npos || colon < blank)
            return Error("this line isn't: object Name: TClass");
        const std::string_view keyword = line_.substr(0, blank);
        const std::string name(Trim(line_.substr(blank, colon - blank)));
        const std::string_view type = Trim(line_.substr(colon + 1));
        // The class TForm_Datum belongs in a file with the stem Unit_Form_Datum; the min keeps
        // substr from throwing when the class name is empty. Below the form, "object" needs a
        // class of the table and "inline" one that begins with TFrame, while "inherited" isn't
        // checked for its class.
        if (form) {
            form_ = type;
            if ("Unit_" + form_.substr(std::min<size_t>(1, form_.size())) != file_.stem())
                Error("the file's name isn't that of the class ", type);
        } else if (keyword == "object" ? !Has(dfm::kClasses, type)
                                       : keyword == "inline" && !type.starts_with("TFrame")) {
            Error("there is no control class ", type);
        }
        // The objects inside an embedded frame are the frame's own.
        if (keyword != "inherited" && !names_.insert(name).second)
            Error("another object has the name ", name);

        for (const std::string_view property : one_line.properties) {
            line_ = property;
            Property();
        }
        // An object that is complete on its line has no "end", so reading on would swallow lines
        // of the object around it.
        while (!one_line.complete && Next() && line_ != "end") {
            if (Has(dfm::kKeywords, line_.substr(0, line_.find(' '))))
                Object(false);
            else
                Property();
        }
    }

    // The order of the cases matters: Columns has to come before the test that refuses any other
    // collection.
    void Property() {
        const size_t equals = line_.find('=');
        if (equals == line_.npos) return Error("this line isn't: Key = value");
        const std::string_view key = Trim(line_.substr(0, equals)), value = Trim(line_.substr(equals + 1));
        const auto known = [&](bool good) {
            if (!good) Error(("no " + std::string(key) + " is called ").c_str(), value);
        };
        if (key == "Columns") {
            if (value != "<") return Error("the columns stand in lines between < and end>");
            // What the columns contain is passed over unchecked; only an empty line or the end of
            // the file stops this with an error.
            while (Next() && line_ != "end>") {
            }
        } else if (value.starts_with('<')) {
            Error("only Columns may be a collection, not ", key);
        } else if (key == "Glyph.Data") {
            Picture(value);
        } else if (Has(dfm::kNumbers, key, &dfm::NumberKey::key) || Has(dfm::kPaddings, key)) {
            if (!IsNumber(value)) Error("this is no whole number: ", value);
        } else if (Has(dfm::kFlags, key, &dfm::FlagKey::key)) {
            known(value == "True" || value == "False");
        } else if (Has(dfm::kEvents, key, &dfm::EventKey::key)) {
            // Handlers are looked up in the class of the form, even when the property belongs to a
            // control deep inside it.
            if (!declared_.Has(form_, value))
                Error(("no DeclareControls declares " + form_ + "::").c_str(), value);
        } else if (Has(dfm::kWords, key, &dfm::WordKey::key)) {
            // Key and word must match in the same row, so a word that fits another key is refused
            // here.
            known(std::ranges::any_of(dfm::kWords, [&](auto& w) { return w.key == key && w.word == value; }));
        } else if (key == "Color" || key == "Font.Color") {
            known(Has(dfm::kColours, value, &dfm::ColourName::name) ||
                  (key == "Color" && value == "clBtnFace"));
        } else if (key == "Anchors") {
            Anchors(value);
        } else if (key == "MultiSelectStyle") {
            known(value == dfm::kMultiSelect);
        } else if (!Has(dfm::kTexts, key, &dfm::TextKey::key) && key != "BorderIcons") {
            // The values of text properties and of BorderIcons are accepted as they are.
            Error("no control has a property ", key);
        }
    }

    void Anchors(std::string_view value) {
        if (!value.starts_with('[') || !value.ends_with(']')) return Error("anchors stand in brackets");
        // "[]" names no edge and passes. An empty place between two commas is looked up like a
        // name and reported.
        for (value = value.substr(1, value.size() - 2); !value.empty();) {
            const size_t comma = std::min(value.find(','), value.size());
            const std::string_view edge = Trim(value.substr(0, comma));
            if (!Has(dfm::kAnchors, edge)) Error("no edge is called ", edge);
            value.remove_prefix(std::min(comma + 1, value.size()));
        }
    }

    void Picture(std::string_view value) {
        if (value != "{") return Error("a picture stands in lines between { and }");
        do {
            if (!Next()) return;
            // The closing brace may follow digits on the last line, as in "00FF}", and so is let
            // through with them.
            if (line_.find_first_not_of("0123456789ABCDEFabcdef}") != line_.npos)
                return Error("these are no hexadecimal digits");
        } while (!line_.ends_with('}'));
    }

    Packing& p_;
    const Path& file_;
    const Declared& declared_;
    std::string text_, form_;
    std::vector<std::string_view> lines_;
    size_t next_ = 0;  // also the number of the present line
    std::string_view line_;
    std::set<std::string> names_;
};

const Packer packer("Forms", {"dfm"}, [](Packing& p) {
    // Must be complete before the first form is checked, since a handler or a base class may stand
    // in any source.
    const Declared declared(p);
    std::vector<std::pair<std::string, std::string>> entries;
    for (const Path& file : p.Files("dfm", ".dfm"))
        entries.emplace_back(file.filename(), Description(p, file, declared).Check());
    for (const Path& file : p.Files("dfm", ".svg")) {
        const XmlSource svg(p, file);
        if (!svg.good) continue;
        // rsvg-convert writes no BMP, so the drawing goes through a PNG; bmp3 is ImageMagick's
        // name for the Windows 3 variant.
        const std::string png = p.Convert(svg.bytes, {"rsvg-convert"});
        entries.emplace_back(file.stem().string() + ".bmp",
                             p.Convert(png, {"convert", "png:-", "-type", "TrueColor", "bmp3:-"}));
    }
    p.WriteZip("dfm.zip", entries);
});

}  // namespace
