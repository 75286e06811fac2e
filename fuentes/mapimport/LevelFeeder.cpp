/*
 * Draws the sources' features into the cells of each map level and has the writer save them. The
 * finest level goes band by band, reading all sources again for each band, while the coarser
 * levels share one pass. Both go through Guarda_Poligonos_MPVF, which hands each feature to Add,
 * and Add to Simplify and the writer. WriteFinestLevel has to run first, because the coarser pass
 * thins features held in memory for good.
 */
#include "mapimport/LevelFeeder.h"

#include "mapimport/MapLayers.h"
#include "mapimport/SourceReader.h"
#include "mapimport/TMapImport.h"
#include "mapindex/host/TPlugInVectorMapLoader.h"

namespace {

constexpr double kTolerancePixels = 5;  // at a level's finest scale
constexpr int kFirstNamelessLevel = 2, kUnknownCodesWarning = 25004;

// Points come with the maps of places, and at coarser levels lines come with the main roads.
bool IsDrawnFromPolishFile(const TPolilineaCoords& feature, int level) {
    return level ? feature.tipo == POLIL__POLIGONO
                 : feature.tipo != POLIL__PUNTO && feature.tipo != POLIL__LINEA_PLUGIN &&
                       feature.tipo != POLIL__AREA_PLUGIN;
}

}  // namespace

LevelFeeder::LevelFeeder(TMapImport& job, TMapaVectorialFastCreator& writer, const TParamsCreateVect& params)
    : job_(job),
      writer_(writer),
      params_(params),
      layers_(job.layerDefinition.ById()),
      geographic_(ForDisplay({})),
      counts_(params.levels.size()) {}

// False: too little is left of it. A short road stays, or its neighbours would have a gap between them.
bool LevelFeeder::Simplify(TPolilineaCoords& feature, int level, bool streamed) const {
    constexpr double kStreamedAreaFactor = 20;
    if (!level || feature.puntos.Numero() < 2) return true;
    // A lowestScale of 10 gives a tolerance of 50. The reduction takes it squared, 2500, or 50000
    // for streamed features.
    const double tolerance = params_.levels[level].lowestScale * kTolerancePixels;
    const auto layer = layers_.find(feature.capa_id);
    if ((layer == layers_.end() || !layer->second->clase_ruta) && feature.Calcula_Longitud() <= tolerance)
        return false;
    // Streamed features keep their names at these levels too.
    if (!streamed && level >= kFirstNamelessLevel) feature.nombre = "";
    return !feature.Reduccion_Douglas_Peucker(streamed ? geographic_ : job_.proyeccion,
                                              params_.levels[level].lowestScale,
                                              tolerance * tolerance * (streamed ? kStreamedAreaFactor : 1));
}

void LevelFeeder::Add(const TCjtoPolilineasCoords& set, TPolilineaCoords& feature, int id,
                      std::span<const Band> bands, const TDatosExtraAnyade& extra, bool streamed) {
    if (job_.capasNoUsar.contains(feature.capa_id)) return;
    if (!layers_.contains(feature.capa_id)) orphans_.insert(feature.capa_id);
    // Simplify changes the feature in place, so bands have to run from fine to coarse: each level
    // starts from what the last one left. Once too little is left, the coarser levels are skipped
    // as well.
    for (const Band& band : bands) {
        if (!Simplify(feature, band.level, streamed)) return;
        DString error;
        const int points = writer_.Anyade_Poly_a_MPVF(set, feature, id, band, extra, error);
        if (points < 0) FailJob(error);
        // Each band of the finest level gets the same features again, so only the band that starts
        // at row 0 adds to the counts.
        if (!points || band.firstRow > 0) continue;
        TStatUnaCapa& count = counts_[band.level][feature.capa_id];
        count.features++, count.points += points;
    }
}

void LevelFeeder::Guarda_Poligonos_MPVF(TMapaListaParaMPVF& entry, std::span<const Band> bands) {
    // The first id is given once and kept, so a feature has the same id in each band and level.
    if (entry.firstId < 0) entry.firstId = nextId_;
    int count = 0;
    if (entry.features) {
        job_.monitor.Start(entry.features->Numero());
        for (TPolilineaCoords& feature : entry.features->lineas) {
            feature.nivel = feature.kNoLevel;
            Add(*entry.features, feature, entry.firstId + count++, bands, {}, false);
            Advance(job_.monitor);
        }
    } else {
        SourceReader source(entry.calibration, job_);
        std::set<int> unknownCodes;
        job_.StartDrawing(source);
        source.ForEach(job_.monitor, [&](TPolilineaCoords& feature, int record) {
            if (job_.formatoFuentes == SourceFormat::Polish) {
                // Looking at the first band is enough, as a call covers either level 0 or only
                // coarser ones.
                if (!IsDrawnFromPolishFile(feature, bands[0].level)) return;
                const int code = std::exchange(feature.capa_id, MapMPLayers(feature.capa_id));
                if (job_.capasNoUsar.contains(feature.capa_id)) unknownCodes.insert(code);
            }
            if (TDatosExtraAnyade extra; job_.PrepareForCells(source, feature, record, extra))
                Add(source.set, feature, entry.firstId + record, bands, extra, true);
        });
        // Ids follow the record number, so records that were skipped use up theirs too.
        count = source.records;
        // Later bands of the finest level would repeat the same warning.
        if (!unknownCodes.empty() && bands[0].firstRow == 0)
            WarnJob(kUnknownCodesWarning, DString("Unknown layers not used ") << ListOfCodes(unknownCodes));
    }
    // An entry that is read again may have a low firstId, which must not pull the next free id
    // back.
    nextId_ = std::max(nextId_, entry.firstId + count);
}

void LevelFeeder::Save(const Band& band) {
    DString error;
    // Require takes the error by reference, so it sees the text that the writer fills in during
    // the same call.
    Require(writer_.Guarda_Pincelada(band.level, &job_.monitor, band.firstRow, band.lastRow, error),
            job_.monitor, error);
}

void LevelFeeder::WriteFinestLevel(Sources sources) {
    // The added 1 keeps the height above 0 and the bands within pinceladas: 100 rows in 3 bands
    // give a height of 34, so 0-33, 34-67 and 68-99. Last rows are inclusive.
    const int rows = params_.levels[0].down, height = rows / job_.pinceladas + 1;
    for (int first = 0; first < rows; first += height) {
        const Band band{0, first, std::min(first + height, rows) - 1};
        const DString range = DString() << band.firstRow << "-" << band.lastRow << " / " << rows;
        for (TMapaListaParaMPVF& source : sources) {
            job_.monitor.Detail = DString("Rendering L0 ") << range << "  " << source.Nom();
            Guarda_Poligonos_MPVF(source, {&band, 1});
        }
        job_.monitor.Detail = DString("Saving ") << range;
        Save(band);
    }
}

// Cells of all coarser levels are gathered before any is saved, so each source is read only once
// here.
void LevelFeeder::WriteCoarserLevels(Sources sources) {
    std::vector<Band> bands;
    for (int level = 1; level < std::ssize(params_.levels); level++) bands.push_back({level});
    if (bands.empty()) return;
    nextId_ = 0;
    for (TMapaListaParaMPVF& source : sources) {
        job_.monitor.Detail = DString("Rendering L1-") << bands.back().level << "  " << source.Nom();
        Guarda_Poligonos_MPVF(source, bands);
    }
    for (const Band& band : bands) {
        job_.monitor.Detail = DString("Saving L") << band.level;
        Save(band);
    }
}

void LevelFeeder::Guarda_Stats(DString& report) const {
    for (int level = 0; level < std::ssize(counts_); level++) {
        writer_.Guarda_Stats(level, report);
        // Features of layers without a definition are counted too, hence the check before their
        // name is looked up.
        for (const auto& [id, count] : counts_[level])
            report << "   capa=" << id << "   nv=" << count.features << "  np=" << count.points << "    ("
                   << (layers_.contains(id) ? layers_.at(id)->nombre.c_str() : "") << ")\r\n";
    }
    if (orphans_.empty()) return;
    report << "Capas Huerfanas: ";
    for (const int id : orphans_) report << id << ",";
    report << "\r\n";
}
