/*
 * Builds rmap files in a staged copy that takes the target's place on Commit. InitCrea settles the
 * format and writes a header with an empty list of levels; LevelToWrite appends levels with empty
 * tables; WriteCells appends records and enters their positions. Pixels come from a whole image,
 * from bands or as single cells, and levels not given are reduced from the one before. Finaliza
 * has to come last: it adds the text, commits and reopens the file for reading. Guarda_Extra_Texto
 * changes the text of a finished map in place.
 */
#include "base/TMonitorProc.h"
#include "base/threads/Parallel.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/io/FileTransaction.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/raster/TCeldaRaster_BASE.h"
#include "maps/rmap/RmapFormat.h"
#include "maps/rmap/TVisorVarnoGPSFormat.h"

namespace {

constexpr int kDefaultTile = 256, kDem9Tile = 128, kSmallestAskedTile = 16, kSmallestJpegImage = 256;
constexpr int kSmallestLevelLog2 = 6;
constexpr long long kBatchPixels = 16 << 20;  // packed at once
constexpr int kMostBatchCells = 4096;

// Callers take zero or less as not asked for.
int NumberOption(const char* options, const char* key) { return DString(options).GetParam(key, " ").atoi(); }

// Rounds away from zero, so that top-down images with negative heights shrink like the others: 5
// gives 3, -5 gives -3.
int HalfRoundedUp(int side) { return side < 0 ? -HalfRoundedUp(-side) : side / 2 + side % 2; }

// Tiles of 256 x 256 give 256 cells. Small tiles of 16 x 16 would give 65536 and are held to 4096;
// a huge tile still gives 1.
int CellsPerBatch(int tileWidth, int tileHeight) {
    return int(std::clamp<long long>(kBatchPixels / tileWidth / tileHeight, 1, kMostBatchCells));
}

// Keeps an error that is already there, since it tells more than this general one.
bool CannotWrite(const TStringNomFitx& name, DString& error) {
    if (!error.strlen()) error = DString("Error writing the file ") << name;
    return false;
}

// Has a big image read in strips for as long as it lives.
class StripReading {
public:
    // The former tile size is noted before the change and forgotten if the change fails, so the
    // destructor restores only what was really changed.
    StripReading(TDibIG& source, int rows) : source_(source) {
        if (const auto* file = dynamic_cast<TDibIGformat*>(&source); file && file->EsDinamico())
            former_ = file->largeImage->GetTileSize(false);
        if (!source.RecellImage(source.Width(), rows)) former_ = {};
    }
    ~StripReading() {
        if (former_.cx > 0) source_.RecellImage(former_.cx, former_.cy);
    }

private:
    TDibIG& source_;
    TSizeIG former_;
};

// Reads at 1:1 without a filter, as the target is as large as `rect`. A stop by the user returns
// false with no error text.
bool ReadPart(TDibIG& source, TRectIG rect, TDibIG& part, DString& error, TMonitorProc* monitor) {
    TMonitorProcHijo reading(monitor, 0);
    TParamsSubTDib params;
    params.dib = &part;
    params.monitor = &reading;
    params.multithread = params.usar_madre = false;
    params.tipo_filtro = TCeldaRaster_BASE::kUnfiltered;
    TRectIG target(0, 0, rect.Ancho(), rect.Alto());
    if (source.Genera_SubTdib2(target, rect, params)) return true;
    if (!reading.HayStop()) error = DString("Error in dibtot.Genera_SubTdib2 ") << params.texto_error;
    return false;
}

}  // namespace

// ---- The header

void TVisorVarnoGPSFormat::ChooseCells(int kind, TSizeIG tile, const char* options) {
    // Both sides must reach 256 pixels: a 24-bit image of 300 x 200 gets zlib cells.
    const bool photo = bits_pixel >= 24 && std::min(width, std::abs(height)) >= kSmallestJpegImage;
    tipo_celda = kind >= 0 ? kind : photo ? CELL_Jpeg : CELL_Zlib;
    const int usual = tipo_celda == CELL_Dem9 ? kDem9Tile : kDefaultTile;
    SetTileSize(usual, usual);
    // A tile size from the caller counts only from 16 pixels a side on; otherwise the usual one
    // stays.
    if (std::min(tile.cx, tile.cy) >= kSmallestAskedTile && rmap::IsTileSize(tile.cx, tile.cy))
        SetTileSize(tile.cx, tile.cy);
    // These options win over the caller's size, but only if both are given.
    const int across = NumberOption(options, "/tilex="), down = NumberOption(options, "/tiley=");
    if (rmap::IsTileSize(across, down)) SetTileSize(across, down);

    // For a longer side of 10000 the logarithm is 13, which gives 7 levels; after six halvings the
    // last one is 157 pixels long. /numlayers can lower the number but not raise it.
    const int log2 = int(std::bit_width(unsigned(std::max(width, std::abs(height))))) - 1;
    num_niveles = std::max(log2 - kSmallestLevelLog2, 1);
    if (const int asked = NumberOption(options, "/numlayers="); asked > 0)
        num_niveles = std::min(num_niveles, asked);
    // Besides the number in the header, this decides the codepage in which the text is stored.
    version_rmap =
        options && std::strstr(options, "/version9") ? rmap::kUtf8Version - 1 : rmap::kNewestVersion;
}

// Must keep the order in which ReadHeader takes the fields. The text position and the list of
// levels are zeros for now: Finaliza fills in the first, LevelToWrite the second.
void TVisorVarnoGPSFormat::WriteHeader() {
    constexpr int kPlainCoding = 0, kReserved = 1;
    fichero.PonTokenBin(rmap::kMagic.data(), rmap::kMagic.size());
    fichero << version_rmap << tipo_celda << kPlainCoding << width << height << bits_pixel << kReserved
            << tile_ancho << tile_alto;
    pos_campo_extra = fichero.PosActual64();
    fichero << 0LL << num_colores;
    fichero.PonTokenBin(paleta.get(), 4 * num_colores);
    fichero << num_niveles;
    pos_tabla_niveles = fichero.PosActual64();
    for (int i = 0; i < num_niveles; i++) fichero << 0LL;
}

// Only size, depth and palette of `model` are used; its pixels are not written. A failed opening
// goes through Deletea, which also drops the staged file.
bool TVisorVarnoGPSFormat::InitCrea(const TStringNomFitx& name, const TDibIG& model, DString& error,
                                    const char* options, int kind, TSizeIG tile) {
    if (Abierto()) {
        error = "File already opened!";
        return false;
    }
    if (model.Width() <= 0 || !model.Height()) {
        // "The image is empty"
        error = PtrIdiomaDef->DudazUZI[24255];
        return false;
    }
    nombre = name;
    width = model.Width(), height = model.Height();
    bits_pixel = model.Bits_Per_Pixel();
    SetPalette(bits_pixel <= 8 ? model.GetPallete() : nullptr, model.GetNumColorsPallete());
    // More than 32 bits, indexed pixels without a palette and 16 bits for JPEG are all stored with
    // 24. This has to come before ChooseCells, which looks at the depth.
    if (bits_pixel > 32 || (bits_pixel <= 8 && !paleta) || (bits_pixel == 16 && kind == CELL_Jpeg))
        bits_pixel = 24;
    ChooseCells(kind, tile, options);

    staged_ = std::make_unique<FileTransaction>();
    if (!fichero.Abre(staged_->Stage(name),
                      TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_InPlace, &error)) {
        Deletea();
        return false;
    }
    solo_lectura = false;
    WriteHeader();
    nivel_actual = 0;
    return LevelToWrite(0) != nullptr;
}

// Makes it, and those before it, with empty tables.
TCapaRaster* TVisorVarnoGPSFormat::LevelToWrite(int number) {
    // Null if nothing is being created or the file plans no such level.
    if (!staged_ || number < 0 || number >= num_niveles) return nullptr;
    while (GetNumLevels() <= number) {
        TCapaRaster level;
        level.width = niveles.empty() ? width : HalfRoundedUp(niveles.back().width);
        level.height = niveles.empty() ? height : HalfRoundedUp(niveles.back().height);
        level.ncells_x = rmap::CellsAlong(level.width, tile_ancho);
        level.ncells_y = rmap::CellsAlong(std::abs(level.height), tile_alto);

        // The level goes to the end of the file. Its position is entered in the header's list, 8
        // bytes a level, and then the file returns to the end for the level's own data.
        const long long block = fichero.FileSize64();
        fichero.Posicionate64(pos_tabla_niveles + 8 * GetNumLevels());
        fichero << block;
        fichero.Posicionate64(block);
        fichero << level.width << level.height << level.ncells_x << level.ncells_y;
        level.pos_tabla_celdas = fichero.PosActual64();
        // Reserves the table before any cell follows. An entry left at zero reads as a missing
        // cell.
        for (long long i = 0; i < 1LL * level.ncells_x * level.ncells_y; i++) fichero << 0LL;
        // May move the levels in memory, so pointers and references to them don't outlast the
        // making of a new one.
        niveles.push_back(level);
    }
    return &niveles[size_t(number)];
}

// ---- Cells

// `cells` are whole rows, or a part of one; right and bottom are excluded. Each counts as a step.
bool TVisorVarnoGPSFormat::WriteCells(int number, const TRectIG& cells, const CellMaker& make, DString& error,
                                      TMonitorProc* monitor) {
    const TCapaRaster& level = niveles[size_t(number)];
    const long long count = 1LL * cells.Ancho() * cells.Alto(), batch = CellsPerBatch(tile_ancho, tile_alto);
    // Works in batches to bound the memory in use: cells are packed in parallel, then written in
    // order by the calling thread.
    for (long long done = 0; done < count; done += batch) {
        struct Made {
            std::vector<uint8_t> record;
            DString error;
        };
        std::vector<Made> made(size_t(std::min(batch, count - done)));
        // Each task fills only its own slot, so the slots need no lock. Makers may read cells from
        // this same file, so writing has to wait until all of them have ended.
        ParallelFor(made.size(), [&](size_t i) {
            const long long index = done + static_cast<long long>(i);
            TCeldaRaster cell;
            if (!TMonitorProc::HayStop(monitor) &&
                make(cells.left + int(index % cells.Ancho()), cells.top + int(index / cells.Ancho()), cell,
                     made[i].error))
                made[i].record = std::move(cell.datos_crudos);
        });
        if (monitor && !monitor->Incre(int(made.size()))) return false;

        std::vector<long long> positions;
        // Back to the end, since the table entries of the last batch and the makers' reads have
        // moved the position.
        fichero.Posicionate64(fichero.FileSize64());
        for (const Made& cell : made) {
            positions.push_back(fichero.PosActual64());
            // An empty record means that its maker failed or was stopped.
            if (cell.record.empty()) error = cell.error;
            if (cell.record.empty() || !fichero.PonTokenBin(cell.record.data(), std::ssize(cell.record)))
                return CloseStaged(fichero, false, nombre, error);
        }
        // Table entries are consecutive because `cells` are whole rows or lie within one. In a
        // level 4 cells wide, with top 2, left 0 and 4 cells done, writing starts at entry 12, 96
        // bytes in.
        fichero.Posicionate64(level.pos_tabla_celdas +
                              8 * (1LL * cells.top * level.ncells_x + cells.left + done));
        if (!fichero.PonTokenBin(positions.data(), 8 * std::ssize(positions)))
            return CloseStaged(fichero, false, nombre, error);
    }
    return true;
}

// Cuts cells of the present level out of pixels whose first one lies at `origin` of that level.
bool TVisorVarnoGPSFormat::WriteCut(const TDibIG& pixels, TPointIG origin, const TRectIG& cells,
                                    bool wholeTiles, DString& error, TMonitorProc* monitor) {
    const TCapaRaster& level = niveles[size_t(nivel_actual)];
    const RmapCellFormat format = CellFormat();
    // Runs in several threads at once, all reading the same `pixels`.
    const auto cut = [&](int column, int row, TCeldaRaster& cell, DString& cellError) {
        TRectIG rect(TPointIG(column * tile_ancho, row * tile_alto), format.tile);
        // Without whole tiles, cells at the right and lower edge are cut down to the image.
        if (!wholeTiles) rect.ClipWith({0, 0, level.width, std::abs(level.height)});
        rect.Desplaza(-origin.x, -origin.y);
        return pixels.Genera_SubTdib_dir(rect, rect, cell.dib) &&
               cell.Guarda_Raster(tipo_celda, format, cellError);
    };
    return WriteCells(nivel_actual, cells, cut, error, monitor);
}

// An image in memory is cut directly. One that loads its pixels on demand is read in strips one
// tile high, and each strip in parts.
bool TVisorVarnoGPSFormat::RellenaBits(TDibIG& source, DString& error, TMonitorProc* monitor) {
    const TCapaRaster* level = LevelToWrite(nivel_actual);
    if (!level) return CannotWrite(nombre, error);
    const int rows = std::abs(level->height), batch = CellsPerBatch(tile_ancho, tile_alto);
    TMonitorProc::Start(monitor, SaturateInt(1LL * level->ncells_x * level->ncells_y));
    if (!source.EsDinamico())
        return WriteCut(source, {0, 0}, {0, 0, level->ncells_x, level->ncells_y}, false, error, monitor);

    const StripReading strips(source, tile_alto);
    for (int row = 0; row < level->ncells_y; row++) {
        if (monitor) monitor->Process = DString() << row * tile_alto << "/" << rows << " Lines ";
        // A part holds at most one batch of cells, so a very wide row is never in memory as a
        // whole: with tiles of 256, at most 65536 x 256 pixels.
        for (int column = 0; column < level->ncells_x; column += batch) {
            const TRectIG cells(column, row, std::min(column + batch, level->ncells_x), row + 1);
            TRectIG rect(TPointIG(column * tile_ancho, row * tile_alto),
                         TSizeIG{cells.Ancho() * tile_ancho, tile_alto});
            rect.ClipWith({0, 0, level->width, rows});
            TDibIG part;
            if (!ReadPart(source, rect, part, error, monitor) ||
                !WriteCut(part, {rect.left, rect.top}, cells, false, error, monitor))
                return false;
        }
    }
    return true;
}

bool TVisorVarnoGPSFormat::AnyadeBanda(const TDibIG& band, DString& error, TMonitorProc* monitor) {
    if (!staged_) return CannotWrite(nombre, error);
    TCapaRaster* level = LevelToWrite(nivel_actual);
    if (!level || !band.Height()) return true;  // the file has no level that small
    const int first = level->ultima_fila + 1;
    const int end = std::min(first + rmap::CellsAlong(std::abs(band.Height()), tile_alto), level->ncells_y);
    level->ultima_fila = end - 1;
    TMonitorProcHijo uncounted(monitor, 0);
    return WriteCut(band, {0, first * tile_alto}, {0, first, level->ncells_x, end}, true, error, &uncounted);
}

// Cells may come in any order and may be smaller than a tile. Writing one again appends a new
// record and points the table at it; the old bytes stay in the file unused.
bool TVisorVarnoGPSFormat::AnyadeCelda(int number, int column, int row, const TDibIG& image, DString& error) {
    const TCapaRaster* level = LevelToWrite(number);
    if (!level || column < 0 || row < 0 || column >= level->ncells_x || row >= level->ncells_y ||
        image.Width() > tile_ancho || std::abs(image.Height()) > tile_alto) {
        error = "The cell does not fit into the image";
        return false;
    }
    // Later bands go to this level too.
    nivel_actual = number;
    const auto copy = [&](int, int, TCeldaRaster& cell, DString& cellError) {
        return cell.dib.Asigna(image) && cell.Guarda_Raster(tipo_celda, CellFormat(), cellError);
    };
    return WriteCells(number, {column, row, column + 1, row + 1}, copy, error, nullptr);
}

// ---- Smaller levels

// A cell of the upper level that can't be read counts as absent.
bool TVisorVarnoGPSFormat::CreaSubcapa(int number, TVisorVarnoGPSFormat& from, int upperNumber,
                                       DString& error, TMonitorProc* monitor) {
    // Both are copies, since `from` may be this viewer and making a level can move the others. The
    // caller sees to it that `number` is a planned level.
    const TCapaRaster level = *LevelToWrite(number), upper = from.niveles[size_t(upperNumber)];
    const RmapCellFormat format = CellFormat();
    const auto reduce = [&](int column, int row, TCeldaRaster& cell, DString& cellError) {
        TCeldaRaster four[4];
        DString ignored;
        // Column 3 of row 1 is made from columns 6 and 7 of rows 2 and 3, row by row.
        for (int i = 0; i < 4; i++)
            from.CargaCeldaDirecta(upperNumber, 2 * row + i / 2, 2 * column + i % 2, false, four[i], ignored);
        // The pixels that the four cells really cover: in an upper level 1000 wide with tiles of
        // 256, column 1 covers 1000 - 512 = 488 instead of 512.
        const TSizeIG covered{std::min(2 * tile_ancho, upper.width - 2 * column * tile_ancho),
                              std::min(2 * tile_alto, std::abs(upper.height) - 2 * row * tile_alto)};
        return cell.CreaSubCelda({&four[0].dib, &four[1].dib, &four[2].dib, &four[3].dib}, covered, format) &&
               cell.Guarda_Raster(tipo_celda, format, cellError);
    };
    // "Making SubLayer #"
    if (monitor) monitor->Process = DString(PtrIdiomaDef->DudazUZI[24290]) << number;
    return WriteCells(number, {0, 0, level.ncells_x, level.ncells_y}, reduce, error, monitor);
}

// Starts behind the last level present, so levels written by the caller are kept, and makes each
// from the one before. At least one level must exist.
bool TVisorVarnoGPSFormat::GeneraSubcapas(int lastLevel, DString& error, TMonitorProc* monitor) {
    if (TMonitorProc::HayStop(monitor)) return false;
    // Each level has about a quarter of the cells of the one above, and 1/4 + 1/16 + ... comes to
    // a third: 96 cells give 33 steps.
    TMonitorProc::Start(monitor,
                        SaturateInt(1LL * niveles.back().ncells_x * niveles.back().ncells_y / 3 + 1));
    for (int number = GetNumLevels(); number <= std::min(lastLevel, num_niveles - 1); number++)
        if (!CreaSubcapa(number, *this, number - 1, error, monitor)) return false;
    return true;
}

// ---- The end

static DString StoredText(DString text, int version) {
    // The conversion can change the number of bytes, so lengths in the file are taken from this
    // result and not from the text given.
    text.ChangeCodepage(rmap::TextCodepage(version));
    return text;
}

// Writes at pos_extra_data, which the caller sets first. The length counts the closing zero.
bool TVisorVarnoGPSFormat::WriteExtraSection(const DString& text) {
    const DString stored = StoredText(text, version_rmap);
    if (!fichero.Posicionate64(pos_extra_data)) return false;
    fichero << rmap::kTextSection << stored.strlen() + 1;
    return fichero.PonTokenBin(stored.c_str(), stored.strlen() + 1);
}

bool TVisorVarnoGPSFormat::Finaliza(DString& error, TMonitorProc* monitor) {
    if (!staged_) return CannotWrite(nombre, error);
    bool written = GeneraSubcapas(num_niveles - 1, error, monitor);
    if (written) {
        // The text goes behind all cells, and only then is its position entered in the header.
        pos_extra_data = fichero.FileSize64();
        fichero.Posicionate64(pos_campo_extra);
        fichero << pos_extra_data;
        WriteExtraSection(texto_final);
        written = CloseStaged(fichero, true, nombre, error) && staged_->Commit(error);
    }
    if (!written) {
        Deletea();
        return false;
    }
    // From here on LevelToWrite returns null, so nothing more can be added to the finished map.
    staged_ = nullptr;
    return OpenFile(true, &error);
}

bool TVisorVarnoGPSFormat::Guarda_Extra_Texto(const DString& text, DString& error) {
    // Reopening succeeds even if only reading is possible, hence the second test.
    if (!Reabre_Lectura_Escritura() || solo_lectura) {
        // "Cannot save map, it is read-only"
        error = PtrIdiomaDef->DudazUZI[24254];
        return false;
    }
    if (pos_extra_data <= 0) {
        error = "Internal error, no pos_extra_data defined";
        return false;
    }
    // Whatever stops it, the header names a whole section: first a copy behind all, then the one in its
    // place.
    const std::lock_guard lock(crit_fichero);
    const long long place = pos_extra_data, end = fichero.FileSize64();
    constexpr int kSectionHead = 8;  // bytes: kind and length
    // For a section at 1000 with 20 bytes of text: 1000 + 8 + 20 + 1 = 1029.
    const long long placeEnd = place + kSectionHead + StoredText(text, version_rmap).strlen() + 1;
    const auto closed = [&] { return fichero.CierraEx(true, &error); };
    // Writes and closes the section first, and reopens the file to change the header only if that
    // went well.
    const auto writeAt = [&](long long position) {
        pos_extra_data = position;
        if (!OpenFile(false, &error) || !WriteExtraSection(text) || !closed()) return false;
        return OpenFile(false, &error) && fichero.Posicionate64(pos_campo_extra) &&
               (fichero << position, closed());
    };
    const auto cutAt = [&](long long size) {
        if (OpenFile(false, nullptr) && fichero.Posicionate64(size)) fichero.SetEndOfFile();
    };
    // The copy must lie clear of the final section too: with the file ending at 1010 and the
    // section reaching to 1029, it goes to 1029.
    const bool written = place <= end && writeAt(std::max(end, placeEnd));
    if (!written) {
        pos_extra_data = place;
        cutAt(end);
    } else if (const long long copy = pos_extra_data; writeAt(place)) {
        cutAt(placeEnd);
    } else {
        // The copy remains the valid section. The text is saved, so this still counts as success
        // and the error is cleared.
        pos_extra_data = copy;
        error = "";
    }
    if (OpenFile(true, nullptr) && written) return true;
    if (!error.strlen()) error = "File error saving extra_data";
    return false;
}

// Takes the image through all steps, from InitCrea to Finaliza. The text written is whatever
// texto_final holds beforehand.
bool TVisorVarnoGPSFormat::Crea(TDibIG& source, const TStringNomFitx& name, DString& error,
                                TMonitorProc* monitor, const char* options, int kind) {
    constexpr int kFirstLevelShare = 3;  // the others together hold a third of its pixels
    if (!InitCrea(name, source, error, options, kind)) return false;
    TMonitorProc::Start(monitor, kFirstLevelShare + 1);
    // "Level 0"
    if (monitor) monitor->Process = PtrIdiomaDef->DudazUZI[24291];
    if (TMonitorProcHijo first(monitor, kFirstLevelShare); !RellenaBits(source, error, &first)) {
        Deletea();
        return false;
    }
    TMonitorProcHijo others(monitor, 1);
    return Finaliza(error, &others);
}

bool Guarda_Formato_VarnoGPS(TDibIG& source, const TStringNomFitx& name, DString& error,
                             TMonitorProc* monitor) {
    return TVisorVarnoGPSFormat().Crea(source, name, error, monitor);
}

// ---- As a big image is written

bool TVisorVarnoGPSFormat::CreateBig(const TStringNomFitx& name, int imageWidth, int imageHeight, int& bits,
                                     int count, const uint32_t* palette, double, const DString& description,
                                     bool& inBands, int& tileHeight, int& tileWidth, int& third,
                                     DString& error, TMonitorProc*) {
    texto_final = description;
    third = -1;
    if (imageHeight >= 0) {
        error = "RMAP can only be created ydown!";
        return false;
    }
    TDibIG model;
    if (!model.Crea3(imageWidth, imageHeight, bits, count, palette, nullptr,
                     TDibIG::ScanBytes(imageWidth, bits))) {
        error = "Out of Memory";
        return false;
    }
    if (!InitCrea(name, model, error, nullptr, CELL_Automatic, {tileWidth, tileHeight})) return false;
    tileWidth = tile_ancho, tileHeight = tile_alto;
    return inBands = true;
}

bool TVisorVarnoGPSFormat::SaveNextLines(TDibIG& band, DString& error, TMonitorProc* monitor) {
    return AnyadeBanda(band, error, monitor);
}

// Closes the turn of one level. If it got no bands, it is reduced from the one before; then
// nivel_actual moves on, so that the next bands go to the following level. Levels still lacking at
// the end are left to Finaliza.
bool TVisorVarnoGPSFormat::CloseNextScale(bool cancel, DString& error, TMonitorProc* monitor) {
    TMonitorProcHijo uncounted(monitor, 0);
    return !cancel && staged_ && GeneraSubcapas(nivel_actual++, error, &uncounted);
}

// On cancelling, Deletea drops the staged file without committing it, and the result is false.
bool TVisorVarnoGPSFormat::CloseSaving(bool cancel, DString& error, TMonitorProc* monitor) {
    if (!cancel) return Finaliza(error, monitor);
    Deletea();
    return false;
}
