/*
 * Compiles the .po catalogs with msgfmt, renders the SVG drawings with rsvg-convert, and writes
 * the results as octal string literals into one list of name, bytes and size. The English catalog
 * is compiled and parsed back first, because it is the reference for what follows: the sources are
 * compared with it in both directions, and then each language is held against its keys and
 * placeholders before being added to the list.
 */
#include <cstring>
#include <regex>

#include "files/translations/Placeholders.h"
#include "tools/PackData/PackData.h"
#include "tools/PackData/XmlSource.h"

// What the downloader carries inside itself, since an updated copy runs without the data folder: its texts,
// one catalog a language, and its pictures. They become a list for its source Resources.cpp.

namespace {

const Path kTexts = "downloader/texts", kEnglish = kTexts / "en.po", kPictures = "downloader/pictures";

using Catalog = std::map<std::string, std::string>;

// The published binary format: a magic number, a revision, the count, then where the tables of the keys and
// of the texts begin. An entry is a length and an offset.
Catalog ReadCatalog(const std::string& mo) {
    // Reads in the byte order of the machine and gives 0 beyond the end, so a catalog cut short
    // yields fewer or empty texts and no read past the buffer.
    const auto number = [&](size_t at) {
        uint32_t n = 0;
        if (at + sizeof n <= mo.size()) std::memcpy(&n, mo.data() + at, sizeof n);
        return size_t{n};
    };
    // The length stands at the entry's start and the offset 4 bytes on. The offset is clamped
    // because substr throws when it begins beyond the end; too great a length it cuts by itself.
    const auto text = [&](size_t table, size_t i) {
        return mo.substr(std::min(number(table + 8 * i + 4), mo.size()), number(table + 8 * i));
    };
    Catalog catalog;
    for (size_t i = 0; i < number(8); i++) catalog[text(number(12), i)] = text(number(16), i);
    catalog.erase("");  // the header
    return catalog;
}

int LineOf(const std::string& po, const std::string& key) {
    const size_t at = po.find("msgid \"" + key + "\"");
    return at == po.npos ? 1 : 1 + int(std::count(po.begin(), po.begin() + long(at), '\n'));
}

// Three octal digits are the most that such an escape takes, so a digit that follows can't be
// drawn into it: a newline and then "7" become \012\067. After 32 bytes the literal is closed and
// a new one opened, which the compiler joins.
std::string Literal(const std::string& bytes) {
    constexpr size_t kPerLine = 32;
    std::string out;
    for (size_t i = 0; i < bytes.size(); i++) {
        char octal[8];
        std::snprintf(octal, sizeof octal, "\\%03o", static_cast<unsigned char>(bytes[i]));
        out += (i % kPerLine ? "" : i ? "\"\n\"" : "\"") + std::string(octal);
    }
    return out + "\"";
}

// Every text that the program asks for, and no other.
void CheckKeys(Packing& p, const Catalog& english) {
    static const std::regex kKey("\"(Txt\\.[\\w.]*\\w)\"");
    std::set<std::string> used;
    for (const Path& source : p.Sources()) {
        if (source.string().find("InstallWizard") == std::string::npos) continue;
        const std::string code = p.Read(source);
        for (std::sregex_iterator i(code.begin(), code.end(), kKey), end; i != end; ++i) {
            used.insert((*i)[1]);
            if (!english.contains((*i)[1]))
                p.Error(source, 1 + int(std::count(code.begin(), code.begin() + i->position(), '\n')),
                        "no catalog has the text " + i->str());
        }
    }
    for (const auto& [name, text] : english)
        if (!used.contains(name))
            p.Error(kEnglish, LineOf(p.Read(kEnglish), name), "no source shows this text");
}

// msgfmt leaves out entries without a translation, so a missing key and an empty text count as the
// same error. English passes through here too, compared with itself.
void CheckTranslation(Packing& p, const Path& file, const Catalog& english, const Catalog& texts) {
    const std::string po = p.Read(file);
    for (const auto& [key, text] : english) {
        const auto found = texts.find(key);
        if (found == texts.end() || found->second.empty())
            p.Error(file, LineOf(po, key), "there is no text " + key);
        else if (!SamePlaceholders(text.c_str(), found->second.c_str()))
            p.Error(file, LineOf(po, key), "other placeholders than in English");
    }
    for (const auto& [key, text] : texts)
        if (!english.contains(key)) p.Error(file, LineOf(po, key), "English has no such text");
}

}  // namespace

static const Packer kPacker("Downloader", {"downloader"}, [](Packing& p) {
    std::string list;
    const auto add = [&](const std::string& name, const std::string& bytes) {
        // The size is stated because the bytes contain zeros, at which a plain C string would end.
        list += "{\"" + name + "\", {" + Literal(bytes) + ", " + std::to_string(bytes.size()) + "}},\n";
    };
    const auto compile = [&](const Path& file) {
        return p.Convert(p.Read(file), {"msgfmt", "-o", "-", "-"});
    };

    const Catalog english = ReadCatalog(compile(kEnglish));
    CheckKeys(p, english);
    for (const Path& file : p.Files(kTexts, ".po")) {
        const std::string mo = compile(file);
        CheckTranslation(p, file, english, ReadCatalog(mo));
        add(file.stem().string() + ".mo", mo);
    }
    for (const Path& file : p.Files(kPictures, ".svg"))
        if (const XmlSource drawing(p, file); drawing.good) {
            add(file.stem().string() + ".png", p.Convert(drawing.bytes, {"rsvg-convert"}));
            add(file.stem().string() + "@2x.png", p.Convert(drawing.bytes, {"rsvg-convert", "--zoom=2"}));
        }
    p.Write("../packing/DownloaderResources.inc", list);
    p.RefuseUnread("downloader");
});
