/*
 * Reads the list of languages, then the section files, and joins them into one text in which each
 * entry holds its translations under the number of the language. A language's number is its place
 * in the list, and the same index leads to its text in an entry. Reading the sections also finds
 * out which languages are complete, so the result can be written only after the last of them. The
 * collected texts then serve to check the places in sources and data that use them.
 */
#include <charconv>

#include "files/translations/Placeholders.h"
#include "files/translations/TIdiomaDef.h"
#include "tools/PackData/Texts.h"

// Joins the texts of data/idioma, one file a section, into idioma.def. English and Spanish must be complete;
// another language is offered once it is.

namespace {

struct Language {
    std::string name, keyboard, direction;
    bool complete = true;
};

// Applies to the languages numbered 0 and 1.
constexpr size_t kMustBeComplete = 2;

// A line: a number, then texts in double quotes. What follows a backslash stays as it is, except a quote.
bool Split(const std::string& line, int& number, std::vector<std::string>& texts) {
    const char *c = line.data(), *const end = c + line.size();
    const auto r = std::from_chars(c, end, number);
    // from_chars accepts a minus sign, hence the test for negative numbers.
    if (r.ec != std::errc() || number < 0 || number >= 100000) return false;
    for (c = r.ptr; c != end;) {
        if (*c == ' ' || *c == '\t') {
            ++c;
            continue;
        }
        // A blank must precede each opening quote, so 5"a" and "a""b" are refused. Looking back
        // one character is possible because at least one digit has been read.
        if (*c != '"' || (c[-1] != ' ' && c[-1] != '\t')) return false;
        std::string& text = texts.emplace_back();
        for (++c; c != end && *c != '"'; ++c) {
            // \" becomes a bare quote, while \n stays two characters. A double backslash is taken
            // as a pair, so a quote after it still closes the text.
            if (*c == '\\' && c + 1 != end && *++c != '"') text += '\\';
            text += *c;
        }
        // The closing quote is missing.
        if (c == end) return false;
        ++c;
    }
    return true;
}

// A refused line adds no language, so the lines after it no longer have the expected number and
// are reported as well.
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
    // The stem of the file name selects the section; the letter '?' stands for an unknown one.
    const char letter = TIdiomaDef::Section(file.stem().c_str()).Letter;
    if (letter == '?') return p.Error(file, 1, "there is no section " + file.stem().string());
    auto& section = all[letter - 'A'];
    for (const PackLine& l : p.Lines(file)) {
        int number = -1;
        Text e{file, l.number, {}};
        if (!Split(l.text, number, e.byLanguage)) {
            p.Error(file, l.number, "this line isn't: number \"English text\" \"Spanish text\"");
            continue;
        }
        if (e.byLanguage.size() > languages.size()) p.Error(file, l.number, "more texts than languages");
        // Languages at the end of a line may be left out. Filling up with empty texts gives the
        // loop below, and later Write, one text for each language.
        e.byLanguage.resize(languages.size());
        for (size_t i = 0; i < languages.size(); ++i) {
            const std::string& text = e.byLanguage[i];
            if (text.empty() && i < kMustBeComplete)
                p.Error(file, l.number, "no text in " + languages[i].name);
            else if (text.empty())
                languages[i].complete = false;
            else if (!SamePlaceholders(e.byLanguage[0].c_str(), text.c_str()))
                p.Error(file, l.number,
                        "the placeholders in " + languages[i].name + " aren't those of the English text");
        }
        // The first entry with a number is kept, and its line goes into the message about the
        // second.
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
        // Languages that remain keep their numbers: if 2 is incomplete, the list goes 0, 1, 3.
        if (!l.complete) continue;
        line(std::to_string(i), l.name + (l.direction.empty() ? "" : '|' + l.direction));
        line("keyboard." + std::to_string(i), l.keyboard);
    }
    for (char letter = 'A'; letter <= 'Z'; ++letter) {
        if (all[letter - 'A'].empty()) continue;
        out += std::string("[") + letter + ' ' + TIdiomaDef::SectionName(letter) + "]\n";
        for (const auto& [number, entry] : all[letter - 'A']) {
            out += std::to_string(number) + '\n';
            for (size_t i = 0; i < languages.size(); ++i)
                if (languages[i].complete) line(std::to_string(i), entry.byLanguage[i]);
        }
    }
    return out;
}

const Packer packer("Languages", {"idioma"}, [](Packing& p) {
    std::vector<Language> languages = ReadLanguages(p);
    Texts all;
    for (const Path& file : p.Files("idioma", ".txt"))
        if (file.filename() != "languages.txt") ReadSection(p, file, languages, all);
    // Comes after the loop because any section can still mark a language as incomplete.
    p.Write("idioma.def", Write(languages, all));

    for (const Path& file : p.Sources()) CheckTextsOfSource(p, all, file);
    for (const Path& file : p.Files("", ".vxml")) CheckTextsOfDescription(p, all, file);
    for (const char* kind : {".dfm", ".def", ".default"})
        for (const Path& file : p.Files("", kind)) CheckTextsOfData(p, all, file);
    for (const Path& file : p.Files("symbols", ".txt")) CheckTextsOfData(p, all, file);
});

}  // namespace
