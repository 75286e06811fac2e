#include <array>
#include <charconv>
#include <map>

#include "files/translations/Placeholders.h"
#include "files/translations/TIdiomaDef.h"
#include "tools/PackData/PackData.h"

// Joins the texts of data/idioma, one file a section, into idioma.def. English and Spanish must be complete;
// another language is offered once it is.

namespace {

struct Language {
    std::string name, keyboard, direction;
    bool complete = true;
};

struct Entry {
    Path file;
    int line = 0;
    std::vector<std::string> texts;  // by language; "" where one is missing
};

using Texts = std::array<std::map<int, Entry>, 26>;

constexpr size_t must_be_complete = 2;

// A line: a number, then texts in double quotes. What follows a backslash stays as it is, except a quote.
bool Split(const std::string& line, int& number, std::vector<std::string>& texts) {
    const char *c = line.data(), *const end = c + line.size();
    const auto r = std::from_chars(c, end, number);
    if (r.ec != std::errc() || number < 0 || number >= 100000) return false;
    for (c = r.ptr; c != end;) {
        if (*c == ' ' || *c == '\t') {
            ++c;
            continue;
        }
        if (*c != '"' || (c[-1] != ' ' && c[-1] != '\t')) return false;
        std::string& text = texts.emplace_back();
        for (++c; c != end && *c != '"'; ++c) {
            if (*c == '\\' && c + 1 != end && *++c != '"') text += '\\';
            text += *c;
        }
        if (c == end) return false;
        ++c;
    }
    return true;
}

std::vector<Language> ReadLanguages(Packing& p) {
    std::vector<Language> languages;
    const Path file = "idioma/languages.txt";
    for (const PackLine& l : p.Lines(file)) {
        int number = -1;
        std::vector<std::string> texts;
        if (!Split(l.text, number, texts) || texts.size() < 2)
            p.Error(file, l.number, "this line isn't: number \"name\" \"keyboard\"");
        else if (texts.size() > 2 && texts[2] != "rtl")
            p.Error(file, l.number, "the only direction to name is \"rtl\"");
        else if (number != static_cast<int>(languages.size()))
            p.Error(file, l.number, "languages are numbered from 0 without a gap");
        else
            languages.push_back({texts[0], texts[1], texts.size() > 2 ? texts[2] : ""});
    }
    return languages;
}

void ReadSection(Packing& p, const Path& file, std::vector<Language>& languages, Texts& all) {
    const char letter = TIdiomaDef::Seccion(file.stem().c_str()).Letra;
    if (letter == '?') return p.Error(file, 1, "there is no section " + file.stem().string());
    auto& section = all[letter - 'A'];
    for (const PackLine& l : p.Lines(file)) {
        int number = -1;
        Entry e{file, l.number, {}};
        if (!Split(l.text, number, e.texts)) {
            p.Error(file, l.number, "this line isn't: number \"English text\" \"Spanish text\"");
            continue;
        }
        if (e.texts.size() > languages.size()) p.Error(file, l.number, "more texts than languages");
        e.texts.resize(languages.size());
        for (size_t i = 0; i < languages.size(); ++i) {
            const std::string& text = e.texts[i];
            if (text.empty() && i < must_be_complete)
                p.Error(file, l.number, "no text in " + languages[i].name);
            else if (text.empty())
                languages[i].complete = false;
            else if (!Mismos_Placeholders(e.texts[0].c_str(), text.c_str()))
                p.Error(file, l.number,
                        "the placeholders in " + languages[i].name + " aren't those of the English text");
        }
        const auto [other, added] = section.emplace(number, e);
        if (!added)
            p.Error(file, l.number,
                    "number " + std::to_string(number) + " stands in line " +
                        std::to_string(other->second.line) + " too");
    }
}

std::string Write(const std::vector<Language>& languages, const Texts& all) {
    std::string out = "[Languages]\n";
    const auto line = [&](const std::string& key, const std::string& value) {
        out += key + '=' + value + '\n';
    };
    for (size_t i = 0; i < languages.size(); ++i) {
        const Language& l = languages[i];
        if (!l.complete) continue;
        line(std::to_string(i), l.name + (l.direction.empty() ? "" : '|' + l.direction));
        line("keyboard." + std::to_string(i), l.keyboard);
    }
    for (char letter = 'A'; letter <= 'Z'; ++letter) {
        if (all[letter - 'A'].empty()) continue;
        out += std::string("[") + letter + ' ' + TIdiomaDef::NombreSeccion(letter) + "]\n";
        for (const auto& [number, entry] : all[letter - 'A']) {
            out += std::to_string(number) + '\n';
            for (size_t i = 0; i < languages.size(); ++i)
                if (languages[i].complete) line(std::to_string(i), entry.texts[i]);
        }
    }
    return out;
}

// Looks for texts that somebody uses and nobody wrote: `PtrIdiomaDef->Menu[12]` in sources, and references
// such as "{H12}" wherever a text may stand.
class Uses {
public:
    Uses(Packing& p, const Texts& all) : p_(p), all_(all) {}

    void InSource(const Path& file) {
        ForLines(file, [&](std::string_view line) {
            line = line.substr(0, Comment(line));
            for (const std::string_view how : {"PtrIdiomaDef->", "TIdiomaDefGPS::"})
                for (size_t i = 0; (i = line.find(how, i)) != line.npos;)
                    Indexed(line.substr(i += how.size()));
            References(line, true);
        });
    }

    void InData(const Path& file) {
        ForLines(file, [&](std::string_view line) { References(line, false); });
    }

private:
    template <class F>
    void ForLines(const Path& file, F use) {
        const std::string text = p_.Read(file);
        file_ = &file;
        line_ = 0;
        for (std::string_view rest = text; !rest.empty();) {
            const size_t end = std::min(rest.find('\n'), rest.size());
            ++line_;
            use(rest.substr(0, end));
            rest.remove_prefix(std::min(end + 1, rest.size()));
        }
    }

    void Indexed(std::string_view rest) {
        const size_t bracket = rest.find('[');
        if (bracket == rest.npos) return;
        std::string name(rest.substr(0, bracket));
        if (name == "Seccion3D") name = "3D";
        int number;
        const char* end = rest.data() + rest.size();
        const auto r = std::from_chars(rest.data() + bracket + 1, end, number);
        if (r.ec == std::errc() && r.ptr != end && *r.ptr == ']')
            Check(TIdiomaDef::Seccion(name.c_str()).Letra, number);
    }

    static size_t Comment(std::string_view line) {
        bool quoted = false;
        for (size_t i = 0; i < line.size(); ++i) {
            if (line[i] == '\\')
                ++i;
            else if (line[i] == '"')
                quoted = !quoted;
            else if (!quoted && line.substr(i, 2) == "//")
                return i;
        }
        return line.npos;
    }

    // In sources only between quotes: elsewhere the same may begin a value.
    void References(std::string_view line, bool only_quoted) {
        const char* end = line.data() + line.size();
        bool quoted = false;
        for (size_t i = 0; i + 2 < line.size(); ++i) {
            if (line[i] == '"') quoted = !quoted;
            if (line[i] != '{' || (only_quoted && !quoted) || line[i + 1] < 'A' || line[i + 1] > 'Z')
                continue;
            int number;
            const auto r = std::from_chars(line.data() + i + 2, end, number);
            if (r.ec == std::errc() && r.ptr != end && *r.ptr == '}') Check(line[i + 1], number);
        }
    }

    void Check(char letter, int number) {
        if (letter == '?' || all_[letter - 'A'].contains(number)) return;
        const std::string section = TIdiomaDef::NombreSeccion(letter);
        p_.Error(*file_, line_,
                 section.empty() ? std::string("there is no section ") + letter
                                 : "data/idioma/" + section + ".txt has no text " + std::to_string(number));
    }

    Packing& p_;
    const Texts& all_;
    const Path* file_ = nullptr;
    int line_ = 0;
};

const Packer packer("Languages", {"idioma"}, [](Packing& p) {
    std::vector<Language> languages = ReadLanguages(p);
    Texts all;
    for (const Path& file : p.Files("idioma", ".txt"))
        if (file.filename() != "languages.txt") ReadSection(p, file, languages, all);
    p.Write("idioma.def", Write(languages, all));

    Uses uses(p, all);
    for (const Path& file : p.Sources()) uses.InSource(file);
    for (const char* kind : {".vxml", ".dfm", ".def", ".default"})
        for (const Path& file : p.Files("", kind)) uses.InData(file);
});

}  // namespace
