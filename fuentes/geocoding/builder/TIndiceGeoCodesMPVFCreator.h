#pragma once
#include <unordered_map>

#include "base/TStringNomFitx.h"
#include "geo/positions/TRectCoord.h"
#include "geocoding/builder/TAreaAdmin_CRT.h"

class TItemXML;
class TMapa;
class TMapaVectorial;

// One piece of road, as the builder takes it. The first side is the left one.
struct StreetPiece {
    DString name, prefix, suffix;
    TTramoCalle_v2 segment;  // the ids that the road network gave the piece and its first node
    DString firstPostcode, secondPostcode;
    TRectCoordf extent;  // of its line: towns without an outline are found by their streets

    StreetPiece() = default;
    // All that a road's feature knows.
    StreetPiece(const TPolilineaCoords& road, int segmentId, int startNode);
};

// Builds a map's address index, and is that index once it is compiled.
//
// In this order: CreateAdministrativeTree; Anyade_Tramo for each road; perhaps Borra_Barrios;
// CleanAdministrativeTree; UnificaEstructura; AddPOIs; Crea_Estructura_Compilada; the writers, which compile
// it if nobody has. Each text that is handed in says its own code page. What ends the job throws a
// std::runtime_error; all else is a warning. One thread builds.
class TIndiceGeoCodesMPVFCreator : public TIndiceGeoCodesMPVF {
public:
    enum Flags : unsigned {
        PostcodesAsNames = 1,  // a town is also found by typing its postcode
        StreetsInBothAreas = 2,
    };
    // `sourceCodepage`: of the files that it reads itself; 0: as they say. `excludedCountries`: names, with
    // commas.
    TIndiceGeoCodesMPVFCreator(TRedMapa* network, int sourceCodepage, int codepage, const char* mapName = "",
                               unsigned flags = 0, const char* excludedCountries = "");
    ~TIndiceGeoCodesMPVFCreator() override;

    static int GetVersion(int mapVersion);  // of the index in such a map
    void SetVersion(int mapVersion) { version = GetVersion(mapVersion); }
    void SetKeyboard(const char* letters);

    int version = addressindex::Usual;
    TStringNomFitx folder;        // of the sources
    TRectCoord mapRect;           // when filled, sources may leave out what lies outside
    DString countryNameAddition;  // follows the name of each country

    // ---- The tree of areas (AreaTree.cpp) ----
    virtual bool HasGeocoginfInformation(TMapaVectorial& map);
    // Reads the ".admxml" file beside the map. False, after a warning with the reason: there is no tree.
    virtual bool CreateAdministrativeTree(TMonitorProc& monitor, TMapaVectorial* map);
    bool Lee_Arbol_Admin_Xml(const TStringNomFitx& file);
    void Anyade_Categoria_Area(const char* name, int level);
    // False: there is no such parent, or the country is excluded. An id that is there already adds nothing.
    bool Anyade_Area(const AreaDescription& area, const DString& parentPath);
    bool Anyade_Area(const AreaDescription& area, long long parentId);
    void AddOtherId(TAreaAdmin_CRT& area, long long id);
    void AddOtherName(long long id, const DString& name, DString language);  // in a language of the program
    void AddPostcode(TAreaAdmin_CRT& area, const DString& postcode);
    void BorraArea(long long id);  // with all below it

    // Null: none. The first asks the area's own level, the others its parent's.
    TAreaAdmin_CRT* Busca_Area_Id64_f9(long long id, int maxLevel) const;
    TAreaAdmin_CRT* Busca_Area_Id64(long long id, int maxLevel) const;
    // Also by its other ids; with a mode above 0, whatever the id's first two digits are.
    TAreaAdmin_CRT* SearchDuplicatedAreaId(long long id, int maxLevel, int mode) const;
    TAreaAdmin_CRT* Busca_Area_Id(const DString& code);  // the deepest
    std::vector<TAreaAdmin_CRT*> SearchByCityCenter(long long relationId, int maxLevel) const;
    bool Get_Orderpath_Coords(const TPuntoCoord& point, DString& path) const;  // of the town around it
    const TAreaAdmin_CRT& Root() const { return *root_; }
    std::unordered_multimap<long long, long long> relations;  // the ids of areas, by their city centre

    static bool LangCodeConversion(DString& code);  // "GER" becomes "de"; false: no language of the program
    bool LandCodeAdd(DString& code, bool strict);   // converts and lists it; strict: only such a language

    // ---- Streets (TIndiceGeoCodesMPVFCreator.cpp). False: the first area is unknown ----
    // The areas on its two sides, by their ids or else by their codes. A district's streets go to its town.
    bool Anyade_Tramo(const StreetPiece& piece, long long firstArea, long long secondArea, bool byId);
    bool Anyade_Tramo(const StreetPiece& piece, const DString& townPath);

    // ---- Places ----
    // The named points of an editable map. `byLayer`: their layers' ids are their categories.
    void AddPOIs(TMapa& map, TMonitorProc& monitor, bool byLayer);
    void AddPOI(const DString& name, int category, const TPuntoCoord& position);  // -1: no category

    // ---- Cleaning (AreaTree.cpp), compiling and writing ----
    void Borra_Barrios(bool all,
                       int level);   // the parts of the areas of that level, or those named like them
    void CleanAdministrativeTree();  // towns without streets, and regions without towns
    void UnificaEstructura();        // merges neighbours of the same name
    bool Crea_Estructura_Compilada(DString& error, int indexVersion);  // 0: the usual one
    void Guarda_Fitx(TFicheroZKV& file, const FuncStats& stats = nullptr) override;
    void Guarda_Fitx_POIs(TFicheroZKV& file, const TRectCoord& rect, const FuncStats& stats = nullptr);
    void GetStats(DString& text) const;  // appends

protected:
    std::vector<LocalizedNameList> Countries() override;

    static constexpr int kSourceWarning = 12001;
    const int sourceCodepage_;

private:
    struct State;
    DString InIndexPage(const DString& text) const;
    TAreaAdmin_CRT& AddChild(TAreaAdmin_CRT& parent, const AreaDescription& area);
    void Remove(TAreaAdmin_CRT& area);
    void Forget(TAreaAdmin_CRT& area);
    void Lee_Item_XML(const TItemXML& item, TAreaAdmin_CRT& parent, size_t depth);
    void DropParts(TAreaAdmin_CRT& area, bool all, int level);
    void DropEmpty(TAreaAdmin_CRT& area);
    void MergeNamesakes(TAreaAdmin_CRT& area);
    bool AddToTowns(const StreetPiece& piece, TAreaAdmin_CRT* first, TAreaAdmin_CRT* second);
    void HandOverStreets();  // before anything looks at a town's streets, or removes one
    void CompileOnce();

    std::unique_ptr<TAreaAdmin_CRT> root_;
    std::unique_ptr<State> state_;
};
