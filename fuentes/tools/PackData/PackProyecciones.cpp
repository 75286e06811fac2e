/*
 * Checks projection files and packs them into projections.zip, gathering a file's values first and
 * judging them together once all its lines are read. PROJECTION then decides whether the parallels
 * belong to the needed keys. Alternative names are the exception: they are compared while reading,
 * against a set that lasts over all files.
 */
#include <map>
#include <sstream>

#include "tools/PackData/PackData.h"

// The projections of countries, one file each, into projections.zip.
//
// Lines are KEY=VALUE, angles in degrees. The built-in projection that PROJECTION names asks for all its keys and
// for no others.

namespace {

const std::set<std::string> always = {"VERSION", "PROJECTION", "NAME", "LON_ORIGIN", "LAT_ORIGIN", "SCALE_FACTOR", "FN", "FE"};
// Keys that may be left out. Except for OTHER_NAMES, which is handled apart, a repeated one keeps
// its first value.
const std::set<std::string> optional = {"PREFERED_DATUM", "OTHER_NAMES", "VERIF_POINT", "UNIT"};

// The flag says whether a projection takes the parallels LAT1 and LAT2.
const std::map<std::string, bool> with_parallels = {{"Transversal Mercator", false},
                                                    {"Lambert 1SP", false},
                                                    {"Oblique Stereographic", false},
                                                    {"Lambert 2SP", true},
                                                    {"Albers", true},
                                                    {"Lambert AzimuthalEqualArea", true}};

const Packer packer("Proyecciones", {"projections"}, [](Packing& p) {
    std::vector<std::pair<std::string, std::string>> entries;
    std::set<std::string> names;
    for (const Path& file : p.Files("projections", ".dat")) {
        std::string text;
        std::map<std::string, std::string> values;
        for (const PackLine& l : p.Lines(file)) {
            const size_t equals = l.text.find('=');
            // Without an equals sign this is the whole line, but the test below reports that case
            // before the key is used.
            const std::string key = l.text.substr(0, equals);
            if (equals == l.text.npos || equals + 1 == l.text.size()) p.Error(file, l.number, "this line isn't KEY=VALUE");
            else if (key == "OTHER_NAMES") {
                std::istringstream others(l.text.substr(equals + 1));
                // Each name between semicolons is entered by itself: "A;B" enters A and B, and
                // either one clashes with the same name in an earlier file.
                for (std::string name; std::getline(others, name, ';');)
                    if (!names.insert(name).second) p.Error(file, l.number, name + " names another projection too");
            } else if (!values.emplace(key, l.text.substr(equals + 1)).second && !optional.contains(key))
                p.Error(file, l.number, key + " stands twice");
            text += l.text + "\n";
        }
        const auto base = with_parallels.find(values["PROJECTION"]);
        if (base == with_parallels.end()) p.Error(file, 1, "PROJECTION must be one of the built-in ones that take parameters");
        // NAME shares the set with the other names, so it also clashes if the file's own
        // OTHER_NAMES repeat it.
        if (!names.insert(values["NAME"]).second) p.Error(file, 1, values["NAME"] + " names another projection too");

        std::set<std::string> needed = always;
        // For an unknown projection there is no entry to read, so the end must be ruled out first.
        // LAT1 and LAT2 then count as surplus.
        if (base != with_parallels.end() && base->second) needed.insert({"LAT1", "LAT2"});
        for (const std::string& key : needed)
            if (!values.contains(key)) p.Error(file, 1, key + " is missing");
        for (const auto& [key, value] : values)
            if (!needed.contains(key) && !optional.contains(key)) p.Error(file, 1, key + " has no meaning here");
        entries.emplace_back(file.filename(), text);
    }
    p.WriteZip("projections.zip", entries);
});

}  // namespace
