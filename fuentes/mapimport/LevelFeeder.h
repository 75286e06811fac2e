#pragma once
#include "mapimport/JobWork.h"
#include "vectormaps/writer/TMapaVectorialFastCreator.h"

class TMapImport;

// One source of a map's cells: a file that is read as it is drawn, or features in memory, which the coarser
// levels wear down.
struct TMapaListaParaMPVF {
    TStringNomFitx calibration;
    TCjtoPolilineasCoords* features = nullptr;
    int firstId = -1;  // to which a feature's record is added; -1: the next free one

    DString Nom() const { return calibration.nom_fitx_ext(); }
};

// Draws a job's sources into the levels of its map, and counts what each layer gets.
class LevelFeeder {
public:
    using Sources = std::vector<TMapaListaParaMPVF>;

    LevelFeeder(TMapImport& job, TMapaVectorialFastCreator& writer, const TParamsCreateVect& params);

    void WriteFinestLevel(Sources sources);    // band by band
    void WriteCoarserLevels(Sources sources);  // all in one reading, each simplified to its scale
    void Guarda_Stats(DString& report) const;  // once the map is closed

private:
    using Band = TMapaVectorialFastCreator::Band;
    struct TStatUnaCapa {
        int features = 0, points = 0;
    };

    void Guarda_Poligonos_MPVF(TMapaListaParaMPVF& source, std::span<const Band> bands);
    void Add(const TCjtoPolilineasCoords& set, TPolilineaCoords& feature, int id, std::span<const Band> bands,
             const TDatosExtraAnyade& extra, bool streamed);
    bool Simplify(TPolilineaCoords& feature, int level, bool streamed) const;
    void Save(const Band& band);

    TMapImport& job_;
    TMapaVectorialFastCreator& writer_;
    const TParamsCreateVect& params_;
    const std::unordered_map<int, TCapaPolilineas*> layers_;
    TProyeccion geographic_;
    int nextId_ = 0;
    std::vector<std::map<int, TStatUnaCapa>> counts_;  // of each level
    TListaCapas orphans_;                              // layers that the style doesn't know
};
