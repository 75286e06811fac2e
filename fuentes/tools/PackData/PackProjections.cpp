/*
 * Checks the projection files and packs them into one zip. Each line is split at its first equals
 * sign and its value tested by Suits, while the set of needed keys grows with the projection
 * named. Missing and surplus keys are looked for only after the last line, since PROJECTION may
 * come after the keys that depend on it. The names seen are kept across files, so that no two
 * projections share one.
 */
#include <map>

#include "tools/PackData/PackData.h"
#include "tools/PackData/Words.h"

// The projections of countries, one file each, into projections.zip.
//
// Lines are KEY=VALUE, angles in degrees. The built-in projection that PROJECTION names asks for all its keys
// and for no others.

namespace {

using namespace words;

const std::set<std::string> kAlways = {"VERSION",    "PROJECTION",   "NAME", "LON_ORIGIN",
                                       "LAT_ORIGIN", "SCALE_FACTOR", "FN",   "FE"};
// These may be absent, and they alone may also be repeated.
const std::set<std::string> kOptional = {"PREFERED_DATUM", "OTHER_NAMES", "VERIF_POINT", "UNIT"};

// True means that the projection also needs LAT1 and LAT2.
const std::map<std::string, bool> kWithParallels = {
    {"Transversal Mercator", false}, {"Lambert 1SP", false}, {"Oblique Stereographic", false},
    {"Lambert 2SP", true},           {"Albers", true},       {"Lambert AzimuthalEqualArea", true}};

const std::set<std::string> kNumbers = {"LON_ORIGIN", "LAT_ORIGIN", "SCALE_FACTOR", "FN",
                                        "FE",         "LAT1",       "LAT2"};

// Takes the names from the first two cells of each line, each a list parted by semicolons. They
// pass through Small here and again in Suits, so both sides compare alike.
std::set<std::string> DatumNames(Packing& p) {
    std::set<std::string> names;
    for (const PackLine& l : p.Lines("datums.txt"))
        if (const std::vector<std::string> f = Split(l.text, '|'); f.size() > 1)
            for (const std::string& name : Split(f[0] + ';' + f[1], ';')) names.insert(Small(name));
    return names;
}

// The program would take any other value for 0, for metres or for no datum, without a word.
bool Suits(const std::string& key, const std::string& value, const std::set<std::string>& datums) {
    // Only whether the value parses counts, so the number itself is dropped. Keys unknown to this
    // function pass, and the packer reports them later as having no meaning.
    if (double number; kNumbers.contains(key)) return Number(value, number);
    if (key == "VERSION") return value == "1";
    if (key == "PROJECTION") return kWithParallels.contains(value);
    if (key == "UNIT") return Small(value) == "feet" || Small(value) == "meters";
    return key != "PREFERED_DATUM" || datums.contains(Small(value));
}

const Packer packer("Projections", {"projections"}, [](Packing& p) {
    std::vector<std::pair<std::string, std::string>> entries;
    std::set<std::string> names;
    const std::set<std::string> datums = DatumNames(p);
    for (const Path& file : p.Files("projections", ".dat")) {
        if (!file.string().starts_with("projections/VarnoProy_"))
            p.Error(file, 1, "the program only reads VarnoProy_NAME.dat");
        std::string text;
        // Keeps the line where a key first stood, so that a surplus key can be reported at its
        // place.
        std::map<std::string, int> lines;  // by key
        std::set<std::string> needed = kAlways;
        for (const PackLine& l : p.Lines(file)) {
            const size_t equals = l.text.find('=');
            if (equals == l.text.npos || equals + 1 == l.text.size()) {
                p.Error(file, l.number, "this line isn't KEY=VALUE");
                continue;
            }
            const std::string key = l.text.substr(0, equals), value = l.text.substr(equals + 1);
            if (!lines.emplace(key, l.number).second && !kOptional.contains(key))
                p.Error(file, l.number, key + " stands twice");
            if (!Suits(key, value, datums))
                p.Error(file, l.number, key + " can't be " + value);
            else if (key == "PROJECTION" && kWithParallels.at(value))
                needed.insert({"LAT1", "LAT2"});
            if (key == "NAME" || key == "OTHER_NAMES")
                for (const std::string& name : Split(value, ';'))
                    if (!name.empty() && !names.insert(name).second)
                        p.Error(file, l.number, name + " names another projection too");
            // The entry is put together from the lines read, each ended by one newline, not copied
            // from the file.
            text += l.text + "\n";
        }
        for (const std::string& key : needed)
            if (!lines.contains(key)) p.Error(file, 1, key + " is missing");
        for (const auto& [key, line] : lines)
            if (!needed.contains(key) && !kOptional.contains(key))
                p.Error(file, line, key + " has no meaning here");
        entries.emplace_back(file.filename(), text);
    }
    p.WriteZip("projections.zip", entries);
});

}  // namespace
