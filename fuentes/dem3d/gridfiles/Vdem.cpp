// VDEM: a grid as an rmap image of DEM9 tiles, with its header and projection as the image's text.
#include "base/TMonitorProc.h"
#include "dem3d/grid/Tdem.h"
#include "dem3d/gridfiles/GridText.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/element/TMapa.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "maps/rmap/TVisorVarnoGPSFormat.h"

using namespace gridtext;

// Keeps a grid's heights in a tiled image and describes them in the image's extra text, header and
// projection parted by a '|'. Reading splits that text and takes shape and place from it, and with
// heights it keeps the image open to page from. Writing either packs heights in memory band by
// band or copies the tiles of the image already open. Grava_VDEM then reads the target back, so a
// grid that was in memory ends up paged from its new file.
bool Tdem::Lee_VDEM(const TStringNomFitx& file, DString& error, bool withHeights, TMonitorProc* monitor) {
    auto raster = std::make_unique<TDibIGformat>();
    if (!raster->Lee(file, error, monitor, withHeights ? "/forcetiles" : "/OnlyHeader /nocache"))
        return false;
    DString text;
    const bool described = raster->EsDinamico() && raster->Bits_Per_Pixel() == 16 &&
                           raster->largeImage->Lee_Extra_Texto(text, error);
    const int bar = described ? text.strchr('|') : -1;
    // Zero is refused as well as a missing bar, for it would mean an empty header.
    if (bar <= 0) return Fail(error, "Error reading metadata of vdem, separator not found");

    // Up to here the grid is untouched, so a file that isn't a VDEM leaves its open heights alone.
    // From here on a failure leaves it without them.
    Tdem::CloseBits();
    DString projectionText = text.SubString(bar + 1);
    projectionText.Saca_Returns_AntesDespues();
    if (!ReadHeaderTexts(text.SubString(0, bar), projectionText, error)) return false;
    // The image may be larger than the grid but not smaller. Its height can be negative, which
    // only tells the direction of the rows.
    if (file.es_extension("VDEM") && (columns > raster->Width() || rows > std::abs(raster->Height())))
        return Fail(error, PtrIdiomaDef->Relieves[65]);  // "The size of the heights file doesn't agree ..."
    bytesPerSample = sizeof(int16_t);
    columnOffset = rowOffset = 0;
    paged_ = true;
    // The grid takes over the image. When only the header was wanted, it is dropped on return.
    if (withHeights) raster_ = std::move(raster);
    return true;
}

bool Tdem::Grava_VDEM(const TStringNomFitx& target, const char* options, DString& error,
                      TMonitorProc* monitor) {
    if (heights_) {
        const auto readRow = [this](int row, std::span<int16_t> out) { return ReadRow(row, 0, out), true; };
        if (!Guarda_RasterDEM_vdem(target, readRow, options, error, monitor)) return false;
    } else {
        const auto* cache =
            dynamic_cast<TVisorVarnoGPSFormat_Cache*>(raster_ ? raster_->largeImage : nullptr);
        // Tiles can be copied only from an rmap behind the cache. A null at any step of the way
        // down ends as a null here and is refused, as is a target that is the source itself.
        const auto* own = dynamic_cast<TVisorVarnoGPSFormat*>(cache ? cache->fuente.get() : nullptr);
        // "This DEM cannot be saved. "
        if (!own || target == own->nombre) return Fail(error, PtrIdiomaDef->DudazUZI[24249]);
        TVisorVarnoGPSFormat copier;  // the grid's own reader is in use
        if (!copier.Abre(own->nombre, error) ||
            !copier.GravateComo_rmap_a_rmap(target, error, monitor, options, nullptr))
            return false;
    }

    const TThreadBlockElem block(map_, true, "Tdem::Grava_VDEM");
    nombre = target;
    if (!Lee_VDEM(target, error, true, nullptr)) return false;
    if (map_) CreaChartDem(true, nullptr);
    return true;
}

void Tdem::Guarda_como_VDEM() {
    TStringNomFitx target = nombre;
    target.Cambia_Ext("VDEM");
    DString ignored;
    Grava_VDEM(target, nullptr, ignored, nullptr);
}

void Tdem::Guarda_Calibracion_vdem(TVisorVarnoGPSFormat& writer) const {
    // The header is the packed one because tiles hold 16 bits. Lee_VDEM splits at the first '|',
    // so the header text must never contain one.
    writer.texto_final = Grava_HDR(true, *this) << "\r\n|\r\n" << Grava_PRJ();
}

// A band of tiles at a time.
bool Tdem::Guarda_RasterDEM_vdem(const TStringNomFitx& target, const RowSource& readRow, const char* options,
                                 DString& error, TMonitorProc* monitor) const {
    // A grid whose rows go south gives the image a negative height: 1000 rows become -1000.
    const int direction = cellHeight > 0 ? -1 : 1;
    TDibIG model, band;
    model.Crea3(columns, direction * rows, 16, 0, nullptr, nullptr, TDibIG::ScanBytes(columns, 16));
    TVisorVarnoGPSFormat writer;
    if (!writer.InitCrea(target, model, error, options, CELL_Dem9)) return false;
    Guarda_Calibracion_vdem(writer);

    // Each coarser level has a quarter of the nodes of the one before, and 1/4 + 1/16 + ... comes
    // to 1/3. For 3000 rows the monitor expects 3000 + 1001 steps.
    const int coarserShare = rows / 3 + 1;  // the other levels hold a third as many nodes
    TMonitorProc::Start(monitor, rows + coarserShare);
    for (int first = 0; first < rows; first += writer.tile_alto) {
        // The last band may be shorter: 1000 rows in tiles of 256 make three full bands and one of
        // 232.
        const int count = std::min(writer.tile_alto, rows - first);
        if (!band.Crea(columns, direction * count, 16)) return Fail(error, "Out of Memory");
        // The source writes straight into the band's own rows, so no second buffer is needed.
        for (int i = 0; i < count; i++)
            if (!readRow(first + i, {reinterpret_cast<int16_t*>(band.mem->Row(i)), size_t(columns)}))
                return false;
        if (!writer.AnyadeBanda(band, error, nullptr) || (monitor && !monitor->Incre(count))) return false;
    }
    TMonitorProcHijo coarser(monitor, coarserShare);
    return writer.Finaliza(error, &coarser);
}
