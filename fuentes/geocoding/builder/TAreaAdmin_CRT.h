#pragma once
#include <list>
#include <map>

#include "geocoding/index/IndexFormat.h"
#include "geocoding/index/TIndiceGeoCodesMPVF.h"

class TPolilineaCoords;

// What a source knows of a country, region, town or district.
struct AreaDescription {
    DString name, language;
    DString code;  // tells it from the other areas of its parent
    int level = addressindex::RootLevel;
    long long id = 0, relationId = 0;  // 0: none
    TRectCoordf rect;
    std::shared_ptr<TPolilineaCoords> outline;  // may be null

    void SetOutline(const TPolilineaCoords& shape);  // its rectangle; a town also keeps a copy
};

struct StreetName {
    std::string bare;
    int16_t prefix = -1, suffix = -1;  // in the builder's lists of types
    auto operator<=>(const StreetName&) const = default;
};
struct TCalle_CRT {
    std::vector<TTramoCalle_v2> segments;
};

// An area of an index that is being built. It owns those below it, and stays where it is in memory. Its texts
// are in the index's code page.
class TAreaAdmin_CRT : public AreaDescription {
public:
    TAreaAdmin_CRT() = default;
    TAreaAdmin_CRT(const TAreaAdmin_CRT&) = delete;
    TAreaAdmin_CRT& operator=(const TAreaAdmin_CRT&) = delete;

    TAreaAdmin_CRT& Anyade_Area(const AreaDescription& child);
    void RemoveChild(TAreaAdmin_CRT& child);
    void Fusiona(TAreaAdmin_CRT& other);  // takes its children, streets, postcodes and rectangle
    // Of a street's pieces without house numbers, only one that comes first is kept.
    void Anyade_Tramo(StreetName street, const TTramoCalle_v2& segment, const TRectCoordf& extent);
    // Postcodes are listed by their distance from the area's centre.
    void Anyade_Zip(const DString& postcode, double metres = 0);
    bool AddName(const DString& otherName, const DString& otherLanguage);  // false: that is its own language

    // A path is the codes from the top, with backslashes between them.
    TAreaAdmin_CRT* Busca_Area_Path_Hijos(std::string_view path);
    DString Get_Orderpath() const;                    // one backslash for each level
    bool IsWithin(const TAreaAdmin_CRT& area) const;  // or is that one
    bool IsNQExceptcionNQ() const;  // a great city that the sources list as a region of towns

    TAreaAdmin_CRT* parent = nullptr;
    std::list<TAreaAdmin_CRT> children;
    std::multimap<StreetName, TCalle_CRT> streets;
    TRectCoordf streetExtent;
    std::map<std::string, double> postcodes;
    LocalizedNameList otherNames;
    std::vector<long long> otherIds;

private:
    using ByCode = std::multimap<std::string, TAreaAdmin_CRT*, std::less<>>;
    ByCode childrenByCode_;
    // Where its parent has it.
    std::list<TAreaAdmin_CRT>::iterator place_;
    ByCode::iterator codePlace_;
};
