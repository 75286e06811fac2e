/*
 * Opens rmap files and reads their cells and text. Abre runs ReadHeader and then ReadLevels, in
 * that order, since the second reads on where the first stopped and needs its tile size. Later
 * reads go from a level to its table of positions and from there to a record. Cell and text reads
 * share one file position, which crit_fichero guards. Deletea brings the viewer back to the
 * unopened state, also after a failed opening.
 */
#include <sys/stat.h>

#include "files/io/ByteReader.h"
#include "files/io/DiskPath.h"
#include "files/io/FileTransaction.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/raster/RequestModes.h"
#include "maps/rmap/RmapFormat.h"
#include "maps/rmap/TVisorVarnoGPSFormat.h"

namespace {

constexpr int kDefaultTile = 256;
constexpr float kLevelBias = 0.75;

// The inode number, or 0 if the name can't be looked up. Another file put under the same name
// shows by its other number.
uint64_t FileNumber(const TStringNomFitx& name) {
    struct stat file {};
    return stat(DiskPath(name).c_str(), &file) == 0 ? file.st_ino : 0;
}

template <class T>
T Next(TFicheroZKV& file) {
    T value;
    file >> value;
    return value;
}

long long BytesLeft(TFicheroZKV& file) { return file.FileSize64() - file.PosActual64(); }

bool Corrupted(const TStringNomFitx& name, const char* part, DString& error) {
    error = DString("The file is corrupted (") << part << "): " << name;
    return false;
}

// The size of a whole record, from its first bytes; for unknown kinds only that of the kind.
long long RecordSize(ByteReader start) {
    switch (start.I32()) {
        // The length lies six bytes into the record, behind the kind and two more bytes; the 4
        // added is the kind itself.
        case CELL_Bmp:
            start.Skip(2);
            return 4LL + start.I32();
        case CELL_Jpeg:
            return 8LL + start.I32();
        // Kind, eight bytes and the length make a head of 16 bytes, so a length of 1000 means a
        // record of 1016.
        case CELL_Zlib:
        case CELL_ZlibShuffled:
        case CELL_Dem9:
            start.Skip(8);
            return 16LL + start.I32();
        default:
            return 4;
    }
}

}  // namespace

TVisorVarnoGPSFormat::TVisorVarnoGPSFormat() { SetTileSize(kDefaultTile, kDefaultTile); }
TVisorVarnoGPSFormat::~TVisorVarnoGPSFormat() { TVisorVarnoGPSFormat::Deletea(); }

// Closes the file before letting go of the transaction that staged it. `nombre` stays, because
// Replaced compares the file now under that name with the number noted here.
void TVisorVarnoGPSFormat::Deletea() {
    if (fichero.Abierto()) fichero.CierraEx();
    fileNumber_ = FileNumber(nombre);
    staged_ = nullptr;
    niveles.clear();
    SetPalette(nullptr, 0);
    version_rmap = 0;
    tipo_celda = -1;
    pos_extra_data = 0;
    vdem_v4 = false;
    solo_lectura = true;
}

bool TVisorVarnoGPSFormat::Replaced() const { return FileNumber(nombre) != fileNumber_; }

// Tries to open for writing in place unless told otherwise, and falls back to reading. Success
// therefore doesn't mean that writing is possible: solo_lectura tells. The caller holds
// crit_fichero if other threads may be reading.
bool TVisorVarnoGPSFormat::OpenFile(bool readOnly, DString* error) {
    constexpr int kReading = TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary;
    if (fichero.Abierto()) fichero.CierraEx();
    solo_lectura = readOnly || !fichero.Abre(nombre, kReading | TFicheroZKV::MF_InPlace);
    return !solo_lectura || fichero.Abre(nombre, kReading, error);
}

// Also true when the file could only be opened for reading, so callers must look at solo_lectura
// as well.
bool TVisorVarnoGPSFormat::Reabre_Lectura_Escritura() {
    const std::lock_guard lock(crit_fichero);
    return !solo_lectura || OpenFile(false, nullptr);
}

bool TVisorVarnoGPSFormat::Reabre_Solo_Lectura() {
    const std::lock_guard lock(crit_fichero);
    return solo_lectura || OpenFile(true, nullptr);
}

bool TVisorVarnoGPSFormat::Abre(const TStringNomFitx& name, DString& error, bool readOnly, const char*,
                                TMonitorProc*) {
    if (Abierto()) {
        error = "File already opened!";
        return false;
    }
    nombre = name;
    if (OpenFile(readOnly, &error) && ReadHeader(error) && ReadLevels(error)) return true;
    Deletea();
    return false;
}

bool TVisorVarnoGPSFormat::ReadHeader(DString& error) {
    // The spare zero byte ends the string, and a file shorter than the magic simply compares as
    // different.
    char magic[rmap::kMagic.size() + 1] = {};
    fichero.ReadUpTo(magic, rmap::kMagic.size());
    if (magic != rmap::kMagic) {
        // Makes the bytes printable for the message; the cast is needed because isprint is
        // undefined for negative values.
        for (char& c : magic)
            if (c && !std::isprint(static_cast<unsigned char>(c))) c = '?';
        error = DString("Wrong File Header, the file is corrupted. ") << magic;
        return false;
    }
    fichero >> version_rmap;
    if (version_rmap < rmap::kOldestVersion) {
        error = DString(PtrIdiomaDef->DudazUZI[253]) << " " << version_rmap;  // "The format is not supported"
        return false;
    }
    if (version_rmap > rmap::kNewestVersion) {
        error = PtrIdiomaDef->DudazUZI[49];  // "This needs a newer version of the program"
        return false;
    }
    // Older files lack these fields: version 5 has neither, version 6 only the first.
    if (version_rmap >= rmap::kCellKindVersion) fichero >> tipo_celda;
    if (version_rmap >= rmap::kCodingVersion && Next<int>(fichero) != 0) {
        error = DString(PtrIdiomaDef->Mapas[20700]) << " " << nombre;  // "Encrypted maps can't be opened:"
        return false;
    }

    int reserved, tileWidth, tileHeight, colours;
    fichero >> width >> height >> bits_pixel >> reserved >> tileWidth >> tileHeight;
    // Kept so that the header can later be pointed at a text section elsewhere.
    pos_campo_extra = fichero.PosActual64();
    fichero >> pos_extra_data >> colours;
    uint32_t palette[rmap::kMaxPaletteColours];
    // INT_MIN is refused because it can't be negated. The count of colours is checked before the
    // palette is read, as the array holds no more than that limit.
    if (width <= 0 || height == 0 || height == INT_MIN || NColors(bits_pixel) < 0 || bits_pixel <= 0 ||
        !rmap::IsTileSize(tileWidth, tileHeight) || colours > rmap::kMaxPaletteColours ||
        (colours > 0 && !fichero.LeeTokenBin(palette, 4 * colours)))
        return Corrupted(nombre, "header", error);
    vdem_v4 = version_rmap == rmap::kOldestVersion && height > 0 && nombre.es_extension("vdem");
    if (vdem_v4) height = -height;
    SetTileSize(tileWidth, tileHeight);
    // Indexed images keep no more colours than their bits can address: with 4 bits, 256 stored
    // colours become 16.
    SetPalette(palette, bits_pixel <= 8 ? std::min(colours, 1 << bits_pixel) : colours);
    return true;
}

// The levels up to the first one that was never written.
bool TVisorVarnoGPSFormat::ReadLevels(DString& error) {
    const int count = Next<int>(fichero);
    if (count <= 0 || count > rmap::kMaxLevels || BytesLeft(fichero) < 8 * count)
        return Corrupted(nombre, "levels", error);
    std::vector<long long> blocks(static_cast<size_t>(count));
    // The whole list is read before the first level, since each level moves the file position
    // elsewhere.
    for (long long& block : blocks) fichero >> block;

    for (long long block : blocks) {
        // The writer fills this list with zeros and enters a position when it makes a level.
        if (block <= 0) break;
        TCapaRaster level;
        const bool found = block < fichero.FileSize64() && fichero.Posicionate64(block);
        fichero >> level.width >> level.height >> level.ncells_x >> level.ncells_y;
        level.pos_tabla_celdas = fichero.PosActual64();
        // The counts of cells must follow from size and tile: 1000 x 600 pixels in tiles of 256
        // need 4 x 3. Their table, 8 bytes a cell, has to fit into the rest of the file.
        if (!found || level.width <= 0 || level.height == 0 || level.height == INT_MIN ||
            level.ncells_x != rmap::CellsAlong(level.width, tile_ancho) ||
            level.ncells_y != rmap::CellsAlong(std::abs(level.height), tile_alto) ||
            1LL * level.ncells_x * level.ncells_y > BytesLeft(fichero) / 8)
            return Corrupted(nombre, "levels", error);
        if (vdem_v4) level.height = -std::abs(level.height);
        niveles.push_back(level);
    }
    return !niveles.empty() || Corrupted(nombre, "levels", error);
}

// The palette is only lent, so the result must not outlive this viewer's palette.
RmapCellFormat TVisorVarnoGPSFormat::CellFormat() const {
    return {{bits_pixel, paleta.get(), num_colores}, {tile_ancho, tile_alto}, height > 0, vdem_v4};
}

// The caller holds crit_fichero. The size is worked out from the first bytes and checked before
// memory is taken for it; with tiles of 256 x 256 the limit is 16 * 65536 bytes plus 1 MiB, 2 MiB
// in all.
bool TVisorVarnoGPSFormat::ReadRecord(long long position, std::vector<uint8_t>& record) {
    constexpr long long kSlackBytes = 1 << 20, kMostBytesPerPixel = 16;
    uint8_t start[16] = {};
    const long long left = fichero.FileSize64() - position;
    // Position 0 marks a cell that was never written. A short last record may leave fewer than 16
    // bytes to read.
    if (position <= 0 || left < 4 ||
        !fichero.LeeBytesPos(position, start, std::min<long long>(left, sizeof start)))
        return false;
    const long long size = RecordSize(ByteReader(start, sizeof start));
    if (size < 4 || size > std::min(left, kMostBytesPerPixel * tile_ancho * tile_alto + kSlackBytes))
        return false;
    record.resize(size_t(size));
    return fichero.LeeBytesPos(position, record.data(), size);
}

// With `raw` the record stays packed in datos_crudos. Indices out of range fail without an error
// text.
bool TVisorVarnoGPSFormat::CargaCeldaDirecta(int number, int row, int column, bool raw, TCeldaRaster& cell,
                                             DString& error) {
    if (number < 0 || number >= GetNumLevels()) return false;
    const TCapaRaster& level = niveles[size_t(number)];
    if (row < 0 || column < 0 || row >= level.ncells_y || column >= level.ncells_x) return false;
    {
        // Covers only the reading, so that several threads can decode at the same time.
        const std::lock_guard lock(crit_fichero);
        long long position = 0;
        // In a level 4 cells wide, column 2 of row 1 is entry 6, 48 bytes into the table. If this
        // read fails, the position stays 0 and ReadRecord refuses it.
        fichero.LeeBytesPos(level.pos_tabla_celdas + 8 * (column + 1LL * row * level.ncells_x), &position, 8);
        if (!ReadRecord(position, cell.datos_crudos)) {
            error = "TCapaRaster::CargaCeldaDirecta, error fpos";
            return false;
        }
    }
    return raw || cell.Lee_Raster(CellFormat(), error);
}

// Hands over the one whole cell that holds the upper left corner of `source`, without cutting it
// to the zone.
bool TVisorVarnoGPSFormat::Lee_Zona_Ex(const TRectIG& source, const TRectIG& dest, TParamsSubTDib& params) {
    if (dest.Ancho() <= 0 || !params.dib || source.left < 0 || source.top < 0 || niveles.empty())
        return false;
    const float ratio = float(source.Ancho()) / float(dest.Ancho());
    const int level = std::min(LevelForRatio(ratio, kLevelBias), GetNumLevels() - 1);
    TCeldaRaster cell;
    // `source` counts in pixels of level 0: at level 2, top 3000 becomes 750, which lies in row 2
    // of tiles 256 high.
    if (!CargaCeldaDirecta(level, (source.top >> level) / tile_alto, (source.left >> level) / tile_ancho,
                           false, cell, params.texto_error))
        return false;
    params.dib->Swap(cell.dib);
    params.pintado = PAINTED_Bitmap;
    return true;
}

bool TVisorVarnoGPSFormat::Lee_Extra_Texto(DString& text, DString& error) {
    constexpr int kMaxTextBytes = 64 << 20;
    if (pos_extra_data <= 0) {
        error = "This image has no exta data section";
        return false;
    }
    const std::lock_guard lock(crit_fichero);
    const bool found = pos_extra_data < fichero.FileSize64() && fichero.Posicionate64(pos_extra_data);
    // Declarators are evaluated from left to right, so the kind is read before the length.
    const int kind = Next<int>(fichero), length = Next<int>(fichero);
    if (!found || kind != rmap::kTextSection || length < 0 || length > kMaxTextBytes ||
        length > BytesLeft(fichero)) {
        error = "Error in the extra data section";
        return false;
    }
    std::string bytes(size_t(length), '\0');
    fichero.LeeTokenBin(bytes.data(), length);
    // The stored length includes a closing zero; the text is taken up to the first zero byte.
    text = DString(bytes.c_str(), -1, rmap::TextCodepage(version_rmap));
    text.ChangeCodepage(0);
    return true;
}

// Leaves `text` as it was for kinds that are not in the table.
void TVisorVarnoGPSFormat::GetCompresionStr(DString& text) const {
    static constexpr std::pair<int, const char*> kNames[] = {
        {CELL_Zlib, "2, zlib"}, {CELL_Jpeg, "7, jpeg"}, {CELL_Ecw, "8, ecw"}, {CELL_Dem9, "9, dems"}};
    for (const auto& [kind, name] : kNames)
        if (kind == tipo_celda) text = name;
}

void TVisorVarnoGPSFormat::GetVersionStr(DString& text) const { text = DString("rmap-v") << version_rmap; }
