/*
 * Checks the tree of option pages against the settings declared in the program's headers, then
 * writes the document's bytes. Catalogue draws the kind of each setting out of the headers by
 * pattern, and Check walks the pages recursively, sending each row to Special or Setting by its
 * extype. Those two return false on a fault and leave the reason in why_, which Page reports.
 */
#include <algorithm>
#include <map>
#include <regex>

#include "tools/PackData/PackData.h"
#include "tools/PackData/XmlSource.h"

// The pages of the options. Their rows must name settings that there are, in a way that suits their kind, and
// no password.

namespace {

const Path kFile = "options.vxml";

using Words = std::vector<std::string_view>;
// The attributes that each element may have. The transparent comparison lets a string_view be
// looked up without making a string.
const std::map<std::string, Words, std::less<>> kAttributes = {
    {"TConfigManager", {"name", "id", "icon", "visible", "upok", "idhelp", "platform", "prodvers", "proto"}},
    {"Property",
     {"name",  "type", "c1",      "c2",  "c3",  "mag", "extype",   "aux",      "campo",    "command",
      "param", "show", "visible", "min", "max", "adv", "auxparam", "platform", "prodvers", "proto"}},
    {"Value", {"id", "Text", "unit", "platform", "prodvers", "proto"}}};

// The types of rows that a kind of setting may have: EClaseOpcion.
const std::map<std::string, std::vector<int>, std::less<>> kTypes = {{"TintConfig", {1, 2, 4, 6, 10}},
                                                                     {"TintConfigRange", {1, 2, 4, 6, 10}},
                                                                     {"TintConfigRtng", {1, 2, 4, 6, 10}},
                                                                     {"TintConfigRtngMode", {1, 4}},
                                                                     {"TboolConfig", {6}},
                                                                     {"TfloatConfig", {2}},
                                                                     {"TfloatConfigRtng", {2}},
                                                                     {"TcolorConfig", {11}},
                                                                     {"TstringConfig", {3, 8, 9, 13}},
                                                                     {"TstringConfigRtng", {3, 8, 9, 13}}};

// The kind of each setting, by "Section/key".
std::map<std::string, std::string> Catalogue(Packing& p) {
    std::map<std::string, std::string> kinds;
    // Matches a declaration by its text alone, so one written in another shape isn't found. For
    // example, TboolConfig sound{p, "Audio", "On" gives "Audio/On" the kind TboolConfig.
    const std::regex setting(R"re((T\w+)\s+\w+\{\s*(?:p|true),\s*"([^"]+)",\s*"([^"]+)")re");
    for (const Path& source : p.Sources()) {
        if (!source.filename().string().starts_with("Settings") || source.extension() != ".h") continue;
        const std::string text = p.Read(source);
        for (std::sregex_iterator i(text.begin(), text.end(), setting), end; i != end; ++i)
            kinds[(*i)[2].str() + "/" + (*i)[3].str()] = (*i)[1];
    }
    return kinds;
}

// One Check serves the whole document, because rows_ must remember the settings of all pages to
// find a second row. It keeps a reference to the XmlSource, which must outlive it.
class Check {
public:
    Check(Packing& p, const XmlSource& xml) : xml_(xml), kinds_(Catalogue(p)) {}

    // Handles one page and, by calling itself, the pages inside it. Each call has its own
    // "before", so a chain of special rows can't go on from one page into another.
    void Page(const TItemXML& page) {
        Attributes(page);
        int before = 0;  // the row before, when it is a special one
        for (int i = 0; i < page.Numero(); i++) {
            const TItemXML& item = page[i];
            if (item.IsAttribute) continue;
            if (item.Nombre == "TConfigManager") {
                Page(item);
            } else if (item.Nombre == "Property") {
                Attributes(item);
                const int number = std::atoi(item["extype"]);
                // An extype that reads as 0 means an ordinary row, which must name a setting. Any
                // other number is only checked for its place.
                if (number ? !Special(number, before) : !Setting(item)) Error(item, why_);
                // Set even after an error, so that one gap is reported once: in 281, 283, 284 only
                // 283 is wrong.
                before = number;
            } else {
                Error(item, "this is no page and no row");
            }
        }
    }

private:
    void Error(const TItemXML& item, const std::string& text) {
        xml_.Error(item, std::string(item.Nombre.View()) + " " + item["name"] + " " + item["c1"] + "/" +
                             item["c2"] + ": " + text);
    }

    void Attributes(const TItemXML& item) {
        // The result of find isn't tested, so callers must pass only elements named in
        // kAttributes. Page and Setting compare the name first, and the packer does so for the
        // root.
        const Words& known = kAttributes.find(item.Nombre.View())->second;
        for (int i = 0; i < item.Numero(); i++)
            if (item[i].IsAttribute && !std::ranges::count(known, item[i].Nombre.View()))
                Error(item, "what is \"" + std::string(item[i].Nombre.View()) + "\"?");
    }

    // Each further folder or device follows the one before it.
    bool Special(int number, int before) {
        // The reason is set before the test and matters only if the result is false. Rows 282 to
        // 284 and 302 to 305 need the number just below them: 283 passes after 282 but not after
        // 281, while 281 and 301 may stand anywhere.
        why_ = "the row " + std::to_string(number - 1) + " must stand before it";
        const bool further = (number > 281 && number <= 284) || (number > 301 && number <= 305);
        return !further || before == number - 1;
    }

    // Tests an ordinary row from its values to its setting and stops at the first fault. The
    // returns use the comma operator: the reason is stored, then the result after the comma is
    // returned.
    bool Setting(const TItemXML& item) {
        const int type = std::atoi(item["type"]);
        for (int i = 0; i < item.Numero(); i++) {
            if (item[i].IsAttribute) continue;
            if (!(item[i].Nombre == "Value") || !*item[i]["id"] || !*item[i]["Text"])
                return why_ = "a value needs an id and a text", false;
            // An unknown attribute of a value is reported at once and doesn't make the row itself
            // fail.
            Attributes(item[i]);
        }
        // A row of type 7 needs only a mag that isn't empty. It returns before the lookup, so its
        // c1 and c2 aren't checked and it doesn't count as a setting's row.
        if (type == 7) return why_ = "whose unit?", *item["mag"] != 0;
        const std::string name = std::string(item["c1"]) + "/" + item["c2"];
        const auto kind = kinds_.find(name);
        if (kind == kinds_.end()) return why_ = "there is no such setting", false;
        // Secrets are known by their kind or by "Token" anywhere in section or key, with that
        // capital.
        if (kind->second == "TCryptStringConfig" || name.find("Token") != name.npos)
            return why_ = "it is secret", false;
        const auto allowed = kTypes.find(kind->second);
        why_ = "a " + kind->second + " can't have a row of type " + std::to_string(type);
        // A kind that kTypes doesn't list can have no row at all, whatever its type.
        if (allowed == kTypes.end() || !std::ranges::count(allowed->second, type)) return false;
        why_ = "it has a row already";
        // With c3 in the key, one setting may have several rows as long as their c3 differ.
        return rows_.insert(name + "/" + item["c3"]).second;
    }

    const XmlSource& xml_;
    const std::map<std::string, std::string> kinds_;
    std::set<std::string> rows_;
    std::string why_;
};

const Packer packer("Options", {kFile}, [](Packing& p) {
    const XmlSource xml(p, kFile);
    // Neither the checks nor the write happen when the source isn't good.
    if (!xml.good) return;
    if (xml.root.Nombre == "TConfigManager")
        Check(p, xml).Page(xml.root);
    else
        xml.Error(xml.root, "the document's element isn't \"TConfigManager\"");
    p.Write(kFile, xml.bytes);
});

}  // namespace
