/*
 * Keeps the tree of areas while an index is being built, with the streets and postcodes of each
 * area. Each parent holds its children in a list, which keeps their addresses stable, and also in
 * a multimap by code, which the path searches use. A child remembers its iterators in both, so
 * adding, removing and merging must always change the two together.
 */
#include "geocoding/builder/TAreaAdmin_CRT.h"

#include "polylines/feature/TPolilineaCoords.h"

void AreaDescription::SetOutline(const TPolilineaCoords& shape) {
    rect.Vacia();
    for (const TPuntoCoord& vertex : shape.Vertices()) rect.Incrementa(vertex);
    // The level must be set before this call, as only a town with a filled rectangle keeps its
    // outline.
    outline = level == addressindex::CityLevel && rect.Lleno() ? std::make_shared<TPolilineaCoords>(shape)
                                                               : nullptr;
    if (outline) outline->Crea_Rects();
}

TAreaAdmin_CRT& TAreaAdmin_CRT::Anyade_Area(const AreaDescription& description) {
    TAreaAdmin_CRT& child = children.emplace_back();
    static_cast<AreaDescription&>(child) = description;
    child.parent = this;
    child.place_ = std::prev(children.end());
    child.codePlace_ = childrenByCode_.emplace(child.code.View(), &child);
    return child;
}

void TAreaAdmin_CRT::RemoveChild(TAreaAdmin_CRT& child) {
    // The code entry goes first: erasing from the list destroys the child, and codePlace_ with it.
    childrenByCode_.erase(child.codePlace_);
    children.erase(child.place_);
}

// Nodes are moved, not copied, so pointers to the children and their stored iterators stay valid.
// The other area must be a different one; it is left without children and streets, but its parent
// still holds it. Streets of the same name remain separate entries.
void TAreaAdmin_CRT::Fusiona(TAreaAdmin_CRT& other) {
    for (TAreaAdmin_CRT& child : other.children) {
        child.parent = this;
        child.codePlace_ = childrenByCode_.insert(other.childrenByCode_.extract(child.codePlace_));
    }
    children.splice(children.end(), other.children);
    streets.merge(other.streets);
    for (const auto& [postcode, metres] : other.postcodes) Anyade_Zip(postcode.c_str(), metres);
    rect.Incrementa(other.rect);
    streetExtent.Incrementa(other.streetExtent);
}

void TAreaAdmin_CRT::Anyade_Tramo(StreetName name, const TTramoCalle_v2& segment, const TRectCoordf& extent) {
    auto street = streets.lower_bound(name);
    if (street == streets.end() || street->first != name)
        street = streets.emplace_hint(street, std::move(name), TCalle_CRT());
    const bool numbered =
        std::ranges::any_of(segment.sides, [](auto side) { return side.first > 0 || side.last > 0; });
    constexpr size_t kUsualPieces = 4;
    std::vector<TTramoCalle_v2>& segments = street->second.segments;
    segments.reserve(kUsualPieces);
    // A numbered piece is always kept. One without numbers is kept only as the street's first, but
    // still widens streetExtent below.
    if (numbered || segments.empty()) segments.push_back(segment);
    streetExtent.Incrementa(extent);
}

void TAreaAdmin_CRT::Anyade_Zip(const DString& postcode, double metres) {
    double& least = postcodes.try_emplace(postcode.c_str(), metres).first->second;
    least = std::min(least, metres);
}

bool TAreaAdmin_CRT::AddName(const DString& otherName, const DString& otherLanguage) {
    if (otherLanguage == language) return false;
    otherNames.push_back({otherName, otherLanguage});
    return true;
}

TAreaAdmin_CRT* TAreaAdmin_CRT::Busca_Area_Path_Hijos(std::string_view path) {
    const std::string_view first = path.substr(0, path.find('\\'));
    // Among children with equal codes only the first is followed, without trying the others if the
    // rest of the path fails.
    const auto child = childrenByCode_.lower_bound(first);
    if (child == childrenByCode_.end() || child->first != first) return nullptr;
    const size_t rest = path.find_first_not_of('\\', first.size());
    return rest == path.npos ? child->second : child->second->Busca_Area_Path_Hijos(path.substr(rest));
}

DString TAreaAdmin_CRT::Get_Orderpath() const {
    DString path = parent ? parent->Get_Orderpath() : DString();
    // A parent of level 1 and a child of level 3 get two backslashes between their codes; equal
    // levels still get one. The search above skips repeated backslashes, so it accepts these
    // paths.
    if (path.strlen()) path << std::string(std::max(level - parent->level, 1), '\\').c_str();
    return path << code;
}

bool TAreaAdmin_CRT::IsWithin(const TAreaAdmin_CRT& area) const {
    return this == &area || (parent && parent->IsWithin(area));
}

bool TAreaAdmin_CRT::IsNQExceptcionNQ() const {
    constexpr std::pair<long long, const char*> kGreatCities[] = {
        {20337454, "LONDON"}, {20292413, "EDINBURGH"}, {20207798, "BRUSSEL"}, {20207798, "BRUXELLES"}};
    // Id and name must both match, and the level must be the one just above towns.
    return level == addressindex::CityLevel - 1 && std::ranges::any_of(kGreatCities, [&](const auto& city) {
               return id == city.first && name == city.second;
           });
}
