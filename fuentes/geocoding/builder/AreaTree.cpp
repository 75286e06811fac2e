// The builder's tree of areas: filling it, finding in it, and cleaning it.
#include "files/Warning_VarnoGPS.h"
#include "files/folders/SafePaths.h"
#include "files/markup/TGestorXML.h"
#include "geocoding/builder/BuilderState.h"
#include "geocoding/index/SearchText.h"
#include "vectormaps/TMapaVectorial.h"

using namespace addressindex;
using Creator = TIndiceGeoCodesMPVFCreator;

namespace {

// Each language of the program, and what the sources call it.
constexpr std::array<std::string_view, 3> kLanguages[] = {
    {"en", "eng"},        {"es", "spa"}, {"fr", "fra", "fre"}, {"it", "ita"},
    {"de", "deu", "ger"}, {"ja", "jpn"}, {"pt", "por"},        {"pl", "pol"},
    {"ca", "cat"},        {"ar", "ara"}, {"eu", "eus", "bak"}, {"zh", "zho", "chi"},
    {"tk", "tuk"},        {"fi", "fin"}, {"he", "heb"},        {"gl", "glg"}};

// The digits are cut off as text and the rest is read as a number again, so numbers that differ
// just at the front get the same key in `byIdEnd`.
long long WithoutFirstDigits(long long id) { return (DString() << id).SubString(2).atoi64(); }

// The lists are in order of arrival, so of several areas with one number the earliest that passes
// the test wins. Null when the number is unknown or none passes.
template <class Areas, class Test>
TAreaAdmin_CRT* FirstOf(const Areas& areas, long long id, Test test) {
    if (const auto known = areas.find(id); known != areas.end())
        for (TAreaAdmin_CRT* area : known->second)
            if (test(*area)) return area;
    return nullptr;
}

// `visit` may remove the child that it gets.
template <class Visit>
void ForEachChild(TAreaAdmin_CRT& area, Visit visit) {
    // The iterator steps on before the visit, because removing the child destroys the element it
    // stood on.
    for (auto child = area.children.begin(); child != area.children.end();) visit(*child++);
}

// Children are entered before their parent and try_emplace keeps what is there, so an area loses a
// shared code to one below it, and a later sibling to an earlier one.
void ListCodes(TAreaAdmin_CRT& area, std::unordered_map<std::string, TAreaAdmin_CRT*>& byCode) {
    for (TAreaAdmin_CRT& child : area.children) ListCodes(child, byCode);
    byCode.try_emplace(area.code.c_str(), &area);
}

// Stops at CityLevel, so the answer is never a part of a town. The rectangle spares most tests of
// the outline. A town without outline or name doesn't count, and where outlines overlap the first
// in the tree wins.
const TAreaAdmin_CRT* TownAround(const TAreaAdmin_CRT& area, const TPuntoCoord& point) {
    if (area.level == CityLevel)
        return area.outline && area.name.strlen() && area.outline->rect.Punto_Interior(point) &&
                       area.outline->Punto_Interior(point)
                   ? &area
                   : nullptr;
    for (const TAreaAdmin_CRT& child : area.children)
        if (const TAreaAdmin_CRT* town = TownAround(child, point)) return town;
    return nullptr;
}

// Towns of one region may share their name. The parts of one lie side by side.
bool AreApart(const TAreaAdmin_CRT& a, const TAreaAdmin_CRT& b) {
    // Streets that end at 10.00 degrees east reach 10.05 with the gap: a namesake that begins at
    // 10.04 is the same town, one that begins at 10.06 another. If either has no extent, the two
    // count as one.
    constexpr float kGap = 0.05f;  // degrees
    const TRectCoordf &of = a.streetExtent, &other = b.streetExtent;
    return of.Lleno() && other.Lleno() &&
           !TRectCoordf(of.w - kGap, of.s - kGap, of.e + kGap, of.n + kGap).Rect_Contacto(other);
}

std::string ComparisonName(DString name) {
    name.Elimina_Caracter_Todos('~');
    name.A_Mayusculas();
    return name.c_str();
}

}  // namespace

// ---- Languages

bool Creator::LangCodeConversion(DString& code) {
    code.A_Minusculas();
    // Rows with two names end in an empty third, which an empty code would match; hence the test
    // of its length. "SPA" becomes "es". An unknown code comes back in lower case, with false.
    for (const auto& names : kLanguages)
        if (code.strlen() && std::ranges::count(names, code.View())) return code = names[0].data(), true;
    return false;
}

// The code is rewritten in place, so callers go on with the short form. An unknown one is refused
// when strict, and otherwise listed in lower case.
bool Creator::LandCodeAdd(DString& code, bool strict) {
    if (!LangCodeConversion(code) && strict) return false;
    for (const DString& known : languageCodes)
        if (known == code) return true;
    languageCodes.Anyade(code);
    return true;
}

// ---- From an XML file

bool Creator::HasGeocoginfInformation(TMapaVectorial& map) { return map.TieneGeocodes(); }

bool Creator::CreateAdministrativeTree(TMonitorProc&, TMapaVectorial* map) {
    if (!map) return false;
    TStringNomFitx file = map->nombre;
    file.Cambia_Ext("admxml");
    FindSideFile(map->nombre, "admxml", file);
    return Lee_Arbol_Admin_Xml(file);
}

bool Creator::Lee_Arbol_Admin_Xml(const TStringNomFitx& file) {
    TItemXML top;
    if (DString error; !TGestorXML().Lee(file, top, error)) {
        Warning_VarnoGPS(kSourceWarning, error, 1);
        return false;
    }
    // All categories are taken before the first area, wherever they stand among the items, because
    // Lee_Item_XML looks up levels in them.
    for (int i = 0; i < top.Numero(); i++)
        if (top[i].Nombre == "Category")
            Anyade_Categoria_Area(top[i]["name"], DString(top[i]["level"]).atoi());
    Lee_Item_XML(top, *root_, 0);
    return true;
}

// Nesting alone decides the level: an Area inside two others has depth 2 and gets the level of the
// third Category. Nesting deeper than the categories throws, and the areas added until then stay
// in the tree.
void Creator::Lee_Item_XML(const TItemXML& item, TAreaAdmin_CRT& parent, size_t depth) {
    constexpr int kUtf8 = 65001;
    for (int i = 0; i < item.Numero(); i++) {
        if (item[i].Nombre != "Area") continue;
        if (depth >= state_->categories.size())
            throw std::runtime_error(std::string("There is no Category for the Area ") + item[i]["name"]);
        AreaDescription area;
        area.code = item[i]["id"];
        area.name = InPage(item[i]["name"], kUtf8);
        area.level = state_->categories[depth].level;
        Lee_Item_XML(item[i], AddChild(parent, area), depth + 1);
    }
}

void Creator::Anyade_Categoria_Area(const char* name, int level) {
    state_->categories.push_back({name, level});
}

// ---- Adding and removing

TAreaAdmin_CRT& Creator::AddChild(TAreaAdmin_CRT& parent, const AreaDescription& description) {
    TAreaAdmin_CRT& area = parent.Anyade_Area(description);
    area.name = InIndexPage(area.name);
    LandCodeAdd(area.language, false);
    // While one area is listed under 0, no other without a number joins it, so that list can't
    // grow with the tree. An end of 0 isn't listed at all.
    if (area.id || !state_->byId.contains(0)) state_->byId[area.id].push_back(&area);
    if (const long long end = WithoutFirstDigits(area.id)) state_->byIdEnd[end].push_back(&area);
    if (!state_->byCode.empty()) state_->byCode.clear();
    return area;
}

bool Creator::Anyade_Area(const AreaDescription& area, const DString& parentPath) {
    const bool isCountry = area.level == CountryLevel;
    if (isCountry && state_->excludedCountries.contains(InIndexPage(area.name).c_str())) return false;
    TAreaAdmin_CRT* parent = isCountry ? root_.get() : root_->Busca_Area_Path_Hijos(parentPath.View());
    if (!parent) return false;
    // A number already known within this parent counts as success and adds nothing. Under another
    // parent the same number is added again, which is why the tables hold lists.
    if (area.id &&
        FirstOf(state_->byId, area.id, [&](const TAreaAdmin_CRT& known) { return known.IsWithin(*parent); }))
        return true;
    AddChild(*parent, area);
    if (area.relationId) relations.emplace(area.relationId, area.id);
    return true;
}

// Here a number known anywhere in the tree keeps the area out. The result tells whether the parent
// was found, not whether something was added.
bool Creator::Anyade_Area(const AreaDescription& area, long long parentId) {
    TAreaAdmin_CRT* parent = area.level == CountryLevel ? root_.get() : Busca_Area_Id64_f9(parentId, INT_MAX);
    if (parent && (!area.id || !state_->byId.contains(area.id))) AddChild(*parent, area);
    return parent;
}

void Creator::AddOtherId(TAreaAdmin_CRT& area, long long id) {
    area.otherIds.push_back(id);
    state_->byOtherId[id].push_back(&area);
}

void Creator::AddOtherName(long long id, const DString& name, DString language) {
    TAreaAdmin_CRT* area = Busca_Area_Id64_f9(id, DeepestLevel);
    if (area && LandCodeAdd(language, true)) area->AddName(InIndexPage(name), language);
}

void Creator::AddPostcode(TAreaAdmin_CRT& area, const DString& postcode) {
    if (postcode.strlen()) area.Anyade_Zip(InIndexPage(postcode));
}

// The tables hold bare pointers, so the area and all below it must leave them before they are
// destroyed. A list that gets empty is erased too, since AddChild and Anyade_Area take a present
// key for a present area. `relations` keeps its numbers; SearchByCityCenter skips those that lead
// nowhere.
void Creator::Forget(TAreaAdmin_CRT& area) {
    const auto erase = [&](State::ById& areas, long long id) {
        const auto known = areas.find(id);
        if (known != areas.end() && std::erase(known->second, &area) && known->second.empty())
            areas.erase(known);
    };
    erase(state_->byId, area.id);
    erase(state_->byIdEnd, WithoutFirstDigits(area.id));
    for (const long long id : area.otherIds) erase(state_->byOtherId, id);
    for (TAreaAdmin_CRT& child : area.children) Forget(child);
}

// Forget still reads the area and its children, so RemoveChild comes last. The area needs a
// parent, so the root may not be passed.
void Creator::Remove(TAreaAdmin_CRT& area) {
    Forget(area);
    if (!state_->byCode.empty()) state_->byCode.clear();
    area.parent->RemoveChild(area);
}

void Creator::BorraArea(long long id) {
    // Waiting pieces of road point to their towns, and Remove doesn't look at them, so they are
    // handed over before a town can go.
    HandOverStreets();
    if (TAreaAdmin_CRT* area = id ? Busca_Area_Id64(id, DeepestLevel) : nullptr) Remove(*area);
}

// ---- Finding

TAreaAdmin_CRT* Creator::Busca_Area_Id64_f9(long long id, int maxLevel) const {
    return FirstOf(state_->byId, id, [&](const TAreaAdmin_CRT& area) { return area.level <= maxLevel; });
}

TAreaAdmin_CRT* Creator::Busca_Area_Id64(long long id, int maxLevel) const {
    // Unlike Busca_Area_Id64_f9 this tests the level of the parent: with maxLevel 8, an area of
    // level 9 below one of level 6 is found here and not there.
    return FirstOf(state_->byId, id,
                   [&](const TAreaAdmin_CRT& area) { return area.parent->level < maxLevel; });
}

TAreaAdmin_CRT* Creator::SearchDuplicatedAreaId(long long id, int maxLevel, int mode) const {
    const auto reached = [&](const TAreaAdmin_CRT& area) { return area.parent->level < maxLevel; };
    if (id < 0) return nullptr;
    // From sure to vague: the own number, then the other ones, and with a positive mode an area
    // whose number agrees behind the first digits.
    if (TAreaAdmin_CRT* area = FirstOf(state_->byId, id, reached)) return area;
    if (TAreaAdmin_CRT* area = FirstOf(state_->byOtherId, id, reached)) return area;
    return mode > 0 ? FirstOf(state_->byIdEnd, WithoutFirstDigits(id), reached) : nullptr;
}

TAreaAdmin_CRT* Creator::Busca_Area_Id(const DString& code) {
    // Made by the first search after a change of the tree, so changes and searches in turn walk
    // the whole tree each time.
    if (state_->byCode.empty()) ListCodes(*root_, state_->byCode);
    const auto known = state_->byCode.find(code.c_str());
    return known == state_->byCode.end() ? nullptr : known->second;
}

std::vector<TAreaAdmin_CRT*> Creator::SearchByCityCenter(long long relationId, int maxLevel) const {
    std::vector<TAreaAdmin_CRT*> areas;
    for (auto [related, end] = relations.equal_range(relationId); relationId >= 0 && related != end;
         ++related)
        if (TAreaAdmin_CRT* area = Busca_Area_Id64_f9(related->second, maxLevel)) areas.push_back(area);
    return areas;
}

bool Creator::Get_Orderpath_Coords(const TPuntoCoord& point, DString& path) const {
    const TAreaAdmin_CRT* town = TownAround(*root_, point);
    if (town) path = town->Get_Orderpath();
    return town;
}

// ---- Cleaning

void Creator::Borra_Barrios(bool all, int level) {
    HandOverStreets();
    DropParts(*root_, all, level);
}

void Creator::DropParts(TAreaAdmin_CRT& area, bool all, int level) {
    if (area.children.empty()) return;
    if (area.level < level)
        for (TAreaAdmin_CRT& child : area.children) DropParts(child, all, level);
    // Such a city loses all its parts, whatever its level. An area of `level` itself loses all of
    // them, or without `all` just those that bear its own name. Both then count at least as a
    // town; an area without children has returned before and keeps its level.
    const bool greatCity = area.IsNQExceptcionNQ();
    if (!greatCity && area.level != level) return;
    ForEachChild(area, [&](TAreaAdmin_CRT& child) {
        if (greatCity || all || child.name == area.name) Remove(child);
    });
    area.level = std::max<int>(area.level, CityLevel);
}

void Creator::CleanAdministrativeTree() {
    // A town whose streets were still waiting would look empty and be dropped.
    HandOverStreets();
    DropEmpty(*root_);
}

void Creator::DropEmpty(TAreaAdmin_CRT& area) {
    ForEachChild(area, [&](TAreaAdmin_CRT& child) {
        // The children go first, so a region that loses its last town here is already empty when
        // it is tested itself. A town is judged by its own streets, not by those of its parts;
        // areas below CityLevel are left alone.
        DropEmpty(child);
        if (child.level == CityLevel ? child.streets.empty()
                                     : child.level < CityLevel && child.children.empty())
            Remove(child);
    });
}

void Creator::UnificaEstructura() {
    HandOverStreets();
    MergeNamesakes(*root_);
}

// A town takes in a district of its own name, whose parts then come last in the same pass.
void Creator::MergeNamesakes(TAreaAdmin_CRT& area) {
    if (area.children.empty()) return;
    std::unordered_multimap<std::string, TAreaAdmin_CRT*> byName;
    // The town's own name is the first in the table, so a part of the same name merges into the
    // town and not into a sibling.
    if (area.level == CityLevel) byName.emplace(ComparisonName(area.name), &area);
    for (auto next = area.children.begin(); next != area.children.end();) {
        TAreaAdmin_CRT& child = *next;
        const std::string name = ComparisonName(child.name);
        // Several areas that are apart may be listed under one name; the child joins the first
        // that it isn't apart from, or else is listed as one more.
        const auto [first, last] = byName.equal_range(name);
        const auto whole =
            std::find_if(first, last, [&](const auto& known) { return !AreApart(*known.second, child); });
        const bool isPart = whole != last;
        if (isPart)
            whole->second->Fusiona(child);
        else
            byName.emplace(name, &child);
        // After Fusiona, which may append to this very list: stepping on earlier from the last
        // child would reach the end and miss the new ones. Before Remove, which destroys the
        // element.
        next++;
        if (isPart) Remove(child);
    }
    for (TAreaAdmin_CRT& child : area.children) MergeNamesakes(child);
}
