#pragma once
#include <string>
#include <unordered_map>

#include "mapindex/index/IndexContents.h"
#include "mapindex/index/SoughtName.h"

class TCjtoCharts;

// What the search for all that lies at a place found.
struct TItemElemRectRet : TIndexElemRect {
    double scale = 0;  // pixels per metre; 0 for a data file
    bool remote = false;
    bool asTyped = true;  // else only all words of the filter were found
};

// Which map is the best. The target scale is in pixels per metre.
enum BestMapMode : int {
    BEST_Finest = 1,
    BEST_Closest = 2,  // to the target
    BEST_NextFiner = 3,
    BEST_NextCoarser = 4,
    BEST_FinestAnywhere = 5,
    BEST_FinestCharted = 6,  // a marine chart without data there counts a tenth
};

// The catalogue of the maps and data files in the user's folders: it finds them by place and by name without
// opening a file.
//
// The main index follows the folders of the settings and is kept in "indexmap.dat". One with `folders` of its
// own is built when it is first listed, and never stored. Main thread only; a scan works on a copy. Entries
// that it hands out are its own, and positions hold until the next change.
class TIndiceMapas : public TElementoGPS {
public:
    explicit TIndiceMapas(TElementoGPS* parent);
    ~TIndiceMapas() override;

    // ---- Building and changing (TIndiceMapas.cpp) ----
    // Without a monitor a worker does it, behind the wait window. Unless forced, the settings say whether the
    // folders are due to be scanned. False: they were not, or the user has cancelled it.
    bool Crea_Indice(TMonitorProc* monitor, bool force);
    // Notices what has come to the main index's folders, or gone from them: for a search. Cheap where nothing
    // has.
    void NoticeNewFiles();
    // `keepKnown`: an entry of that file stays; else it is read anew, and a map file takes the place of those
    // that its image had.
    void Anyade_Chart_Lista_Marcos(const TStringNomFitx& file, bool keepKnown);
    void Elimina_Chart(const TStringNomFitx& file);
    void Ignorar_Mapa_en_MovingMap(const TStringNomFitx& file);
    void Vacia() override;
    void Cambia_Datums_Todo(int from, int to) override;

    // ---- Elevation models (IndexedModels.cpp) ----
    int ModelCount() const { return int(contents_.models.size()); }
    TDemIndex& Model(int position) const { return *contents_.models[size_t(position)]; }
    void Anyade_Chart_Lista_DEMs(const TStringNomFitx& file);  // read anew; the index's file isn't written
    TDemIndex* BuscaDEMNom(const TStringNomFitx& file) const;
    int Busca_Mejor_DEM(const TPuntoCoord& point, bool skipIgnored) const;  // a position, or -1
    int Busca_Mejor_DEM(const TRectCoord& rect, bool skipIgnored) const;    // for its middle
    // The finest first (IndexSearch.cpp).
    std::vector<TDemIndex*> Busca_Lista_Dems_En(const TPuntoCoord& point, const char* filter,
                                                bool anywhere) const;

    // ---- By name ----
    int MapCount() const { return int(contents_.maps.size()); }
    TChartIndex& Map(int position) const { return *contents_.maps[size_t(position)]; }
    TChartIndex* BuscaChartNom(const TStringNomFitx& file) const;
    TElementoGPS* BuscaChartDemNom(const TStringNomFitx& file) const;
    bool Busca_Mapa_ConNombre(TStringNomFitx& file) const;  // by its or its image's bare name; gives its path
    void Busca_Mapa_ConNombre_Map(const TStringNomFitx& folder, VectorP<TMapa>& found);  // those right in it
    // Of several names for one map, all but the first get a "*" for their first character.
    void FiltraArchivosDlgAbrir(VectorS<TStringNomFitx>& files) const;

    void GetCountryList(VectorS<DString>& names) const;  // sorted
    int GetCountryListCount() const { return int(contents_.countries.size()); }
    std::vector<TStringNomFitx> BuscaMapaPais(const char* country) const;  // regions have a map each
    bool BuscaMapaPais_Ids(int internationalId, int seriesId, TStringNomFitx& file) const;
    bool HayMapasRutablesOnRoad() const;
    long long Memoria_Total_Lista_Mapas() const;

    // ---- By place (IndexSearch.cpp). A position, or -1; a web map only where no other lies ----
    // `kinds`: MapKind bits, 0: any. Of equal ones wins that with the nearest junction, else the first.
    int Busca_Mejor_Mapa_En(const TPuntoCoord& point, bool skipIgnored, float target, int mode,
                            unsigned kinds) const;
    int Busca_Mejor_Mapa_En(const TPuntoCoord& a, const TPuntoCoord& b, bool skipIgnored) const;
    bool MapaCabeRam(int position) const;
    // These append; the first two the finest first. `filter`: what was typed into a search; may be null.
    void Busca_Lista_Mapas_En(const TPuntoCoord& point, VectorP<TMapa>& found, bool withRemote,
                              const char* filter, bool anywhere, unsigned kinds) const;
    void Busca_Lista_Mapas_En2(const TPuntoCoord& a, const TPuntoCoord& b, VectorP<TMapa>& found) const;
    void Busca_Lista_Mapas_Rect(const TRectCoord& rect, VectorP<TMapa>& found) const;
    // Within so many metres; a negative radius: anywhere.
    std::vector<const TIndexElemRect*> Busca_Lista_Objetos_EnK(const TPuntoCoord& point, const char* filter,
                                                               float radius) const;
    std::vector<TItemElemRectRet> Busca_Lista_Objetos_En(const TPuntoCoord& point, const char* filter,
                                                         float radius) const;
    SoughtName Sought(const char* typed) const;  // as these understand a filter

    // ---- The frames on the map (IndexSearch.cpp), while the setting shows them ----
    // A map that is open and hidden has none.
    void Pintar_Marcos_Charts(IDCcoord& idc, TCjtoCharts& open) const;
    TChartIndex* Localiza_Extremo_Chart_Proximo(const TPointIG& pixel, IDCcoord& idc,
                                                TCjtoCharts& open) const;

    DString WhatItHolds() const;  // "maps: 3, tracks: 12"; "": nothing

    // ---- In the data tree (IndexTree.cpp) ----
    void Nom__Elemento(DString& text) override;
    bool IsFile() const override { return true; }
    bool CanShowCloseX() const override { return false; }
    TDibIG* GetIcon(int& icon, TStringNomFitx& file) override;
    bool CanDoObtenHijos_Adv_Delayed() override { return !built && folders.strlen(); }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* params) override;
    // Appends vector maps, other local ones and web maps, each group by name.
    static void AppendInGroups(const VectorP<TMapa>& maps, VectorP<TElementoGPS>& children);
    static void AppendByName(const std::vector<TDemIndex*>& models, VectorP<TElementoGPS>& children);
    bool TieneHijos() const override { return MapCount() || ModelCount() || CanBeBuilt(); }
    bool Busca_Elemento_GPS(const TElementoGPS& element) const override;
    bool Aceptas_Drag(TElementoGPS& element, bool drop) override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& params, DString& error) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo&) override;

    DString folders;  // separated by "," or ";"; empty: the main index
    bool built = false;
    bool readsHeaders = true;  // else new entries have only their names

private:
    struct Build;
    bool CanBeBuilt() const { return !built && folders.strlen(); }
    bool Scan(TMonitorProc* monitor, bool force, bool onlyChanged);
    void Adopt(IndexContents contents);
    void Store(bool report);
    std::vector<int> Near(const IndexBox& degrees) const;  // ascending
    std::vector<int> Candidates(const TPuntoCoord& point, bool anywhere) const;

    IndexContents contents_;
    BoxIndex boxes_;
    std::unordered_map<std::string_view, TChartIndex*> byPath_;
    std::unordered_set<const TElementoGPS*> entries_;
    bool building_ = false;
    bool stored_ = false;  // the file holds it: each change goes there
};
