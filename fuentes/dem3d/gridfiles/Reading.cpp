// Which reader a file gets, and the header set: HDR, PRJ, BLW, EXT and the raw heights.
#include <algorithm>

#include "base/TMonitorProc.h"
#include "dem3d/grid/Tdem.h"
#include "dem3d/gridfiles/GridText.h"
#include "dem3d/gridfiles/PointList.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/archives/Zip.h"
#include "files/folders/SafePaths.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/projections/kinds/Mercator.h"
#include "mapindex/host/TListaMapasPlugIn.h"

using namespace gridtext;

namespace {

// Looks for the word anywhere in the text; null options have none.
bool HasOption(const char* options, const char* word) { return options && std::strstr(options, word); }

bool NotFound(DString& error, TStringNomFitx name, const char* extension) {
    name.Cambia_Ext(extension);
    error = PtrIdiomaDef->DudazUZI[50];  // "File not found: %s"
    error.Sustituye("%s", name);
    return false;
}

bool OpenSideFile(const TStringNomFitx& beside, const char* extension, TFicheroZKV& file) {
    TStringNomFitx found;
    return FindSideFile(beside, extension, found) && file.Abre(found, kReadingText);
}

// "x.HDR" for "x.tar.gz".
TStringNomFitx HeaderOfArchive(TStringNomFitx archive) {
    // The last extension goes first, so "x.tar.gz" becomes "x.tar" and then "x.HDR". The search
    // gets a copy of the name, because `archive` receives the result.
    archive.Elimina_Ultima_Extension();
    archive.Cambia_Ext("HDR");
    FindInAnyCase(TStringNomFitx(archive), archive);
    return archive;
}

// Nothing writes it back as it was.
bool WantsNewName(Tdem& grid) {
    // Returns true so that readers can end with it after their last check.
    grid.bits.nuevo = true;
    if (grid.padre && grid.padre->Tipo() == OBJ_ElevationModel) grid.padre->bits.nuevo = true;
    return true;
}

template <class Word>
std::span<Word> WordsOf(char* bytes, size_t count) {
    return {reinterpret_cast<Word*>(bytes), count};
}

}  // namespace

bool Tdem::Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    return Tdem::LeeEx(file, error, monitor, false, nullptr);
}

bool Tdem::LeeSinAlturas(const TStringNomFitx& file, DString& error) {
    return Lee2(file, error, nullptr, false);
}

// "/nobits" leaves out the heights just as `headerOnly` does, and "/nofilter" stops before any
// chart is made. Without heights, a chart is made only if there is a map to take it from.
bool Tdem::LeeEx(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool headerOnly,
                 const char* options) {
    if (!Lee2(file, error, monitor, !headerOnly && !HasOption(options, "/nobits"))) return false;
    if (HasOption(options, "/nofilter")) return true;
    if (BitsLoaded())
        CreaChartDem(true, monitor);
    else if (map_)
        Crea_Chart_Calibrado(*map_);
    return true;
}

// Does nothing when the heights are there; otherwise the header is read again too. The name is
// copied because Lee2 assigns `nombre` and calls Reset while it still holds a reference to its
// argument.
bool Tdem::OpenBits(DString& error, TMonitorProc* monitor, const char* options) {
    return BitsLoaded() || LeeEx(TStringNomFitx(nombre), error, monitor, false, options);
}

// The extension picks the reader, and the order matters: VDEM and the first kind of plug-in are
// asked before all else, and the second kind only when no reader here takes the file.
bool Tdem::Lee2(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool withHeights) {
    nombre = TStringNomFitx(file);
    Reset();
    noData = kHole;
    if (nombre.es_extension("VDEM") || ListaMapasPlugIn->EsFicheroDEMp(nombre))
        return Lee_VDEM(nombre, error, withHeights, monitor);

    // Written into the message when something throws, to tell how far the reading came: "tr=7"
    // means in the heights.
    enum Step { STEP_Header = 1, STEP_Projection = 2, STEP_Placing = 4, STEP_Heights = 7 } step = STEP_Header;
    try {
        // Unpacking changes `nombre` to the header's name, so an archive goes on below as an HDR
        // set.
        if (nombre.es_extension("GZ") && !Lee_Comprimido_TAR_GZ(error)) return false;
        if (nombre.es_extension("DAT")) return Lee_DEM_Rimini(error);
        if (nombre.es_extension("TXT"))
            return PointList(*this, monitor).Open(withHeights, error) && WantsNewName(*this);
        if (!nombre.es_extension("HDR")) {
            if (ListaMapasPlugIn->EsFicheroDEMf(nombre)) return Lee_DEM_PlugIn(error, withHeights, monitor);
            return Fail(error, DString(PtrIdiomaDef->Mapas[24]) << " ", nombre);  // "Unknown kind of file:"
        }
        if (!Lee_HDR(error)) return false;
        step = STEP_Projection;
        // Lee_PRJ needs the plane and cell from the header, as it judges by them whether a set
        // without a PRJ is in degrees.
        if (!Lee_PRJ(error) || !Verifica_Headers(error)) return false;
        step = STEP_Placing;
        Lee_Extras();
        Calcula_Proyeccion();
        step = STEP_Heights;
        return !withHeights || Lee_Alturas(error, monitor);
    } catch (...) {
        return Fail(error, "Undefined error in Tdem::Lee2 ", DString("tr=") << int(step));
    }
}

// The height of a cell may be negative, its width may not. A NaN or an infinity in any of the four
// makes the sum not finite.
bool Tdem::Verifica_Headers(DString& error) const {
    constexpr double kLeastCell = 0.000001;
    const bool sound = cellWidth >= kLeastCell && std::abs(cellHeight) >= kLeastCell &&
                       std::isfinite(plane.Ancho() + plane.Alto() + cellWidth + cellHeight);
    return sound || Fail(error, "Error in dx or dy value");
}

// ---- The header

bool Tdem::Lee_HDR(DString& error) {
    TFicheroZKV file;
    const bool open =
        (nombre.es_extension("HDR") && file.Abre(nombre, kReadingText)) || OpenSideFile(nombre, "HDR", file);
    return open ? Lee_HDR(file, error, true) : NotFound(error, nombre, nombre.extension());
}

// Takes one key, and passes over those that it doesn't know. These are separate tests because
// CELLSIZE sets both the width and the height.
bool Tdem::ReadHeaderKey(const DString& key, const char* value, vector2D& corner, bool& fromLastRow,
                         DString& error) {
    const double number = Number(value);
    DString word = value;
    word.A_Mayusculas();
    if (key == "BYTEORDER") {
        littleEndian_ = word == "I" || word == "LSBFIRST";
        // A PIXELTYPE decides over this, whether it comes before or after: before, the samples are
        // no longer unstated, and after, it overwrites them.
        if (word == "MSBFIRST" && samples_ == Samples::Unstated)
            samples_ = Samples::Float;  // a word of FLT headers
        if (!littleEndian_ && word != "M" && word != "LSBLAST" && word != "MSBFIRST")
            return Fail(error, "Error in BYTEORDER DEM HDR");
    }
    if (key == "PIXELTYPE")
        samples_ = word[0] == 'F' ? Samples::Float : word[0] == 'U' ? Samples::Unsigned : Samples::Signed;
    if (key == "NROWS") rows = TruncInt(number);
    if (key == "NCOLS") columns = TruncInt(number);
    // Whole bytes: 16 gives 2. A width that can't be read, such as 8 bits, is refused once the
    // heights are taken.
    if (key == "NBITS") bytesPerSample = TruncInt(number) / 8;
    if (key == "ULXMAP" || key == "XLLCORNER" || key == "XLLCENTER") corner.x = number;
    // The YLL keys give the last row and ULYMAP the first, which Lee_HDR settles when it knows the
    // rows.
    if (key == "ULYMAP" || key == "YLLCORNER" || key == "YLLCENTER")
        corner.y = number, fromLastRow = key != "ULYMAP";
    if (key == "XDIM" || key == "CELLSIZE") cellWidth = number;
    if (key == "YDIM" || key == "CELLSIZE") cellHeight = number;
    if (key == "NODATA" || key == "NODATA_VALUE") noData = number;
    return true;
}

bool Tdem::Lee_HDR(TFicheroZKV& file, DString& error, bool withWorldFile) {
    vector2D corner, inset(0, 0);
    bool fromLastRow = false;
    cellWidth = cellHeight = 1;
    for (DString line, key, value; file.get_linea_CR(line);) {
        // "VarnoGPS cannot read ENVI dem files"
        if (line == "ENVI") return Fail(error, PtrIdiomaDef->DudazUZI[24296]);
        if (!SplitKey(line, key, value)) continue;  // some headers end in free text
        TakeInset(key, inset);
        if (!ReadHeaderKey(key, value, corner, fromLastRow, error)) return false;
    }
    // Only now, as the cell size may follow the corner in the header. A BLW replaces the corner
    // afterwards, so this half cell isn't added to its place.
    corner = corner + vector2D(inset.x * cellWidth, inset.y * cellHeight);
    if (withWorldFile) Lee_BLW(corner, fromLastRow);
    // "Wrong HDR format, no NROWS or NCOLS defined."
    if (columns <= 0 || rows <= 0) return Fail(error, PtrIdiomaDef->DudazUZI[24297]);
    // Whole samples could never equal a mark with decimals: -9999.9 becomes -9999.
    if (bytesPerSample == sizeof(int16_t)) noData = std::trunc(noData);
    // With YLLCENTER 1000, 5 rows and cells of 10, the first row lies at 1040. After a BLW this is
    // skipped, as its place is already that of the first node.
    if (fromLastRow) corner.y += (rows - 1) * cellHeight;
    PlaceFirstNode(corner);
    return true;
}

// Replaces the header's cell and corner, or leaves them alone if the file is missing or has fewer
// than six numbers. Rows run down, so the file's height is negative: -30 becomes a cell of 30. The
// two skews are read past.
void Tdem::Lee_BLW(vector2D& firstNode, bool& fromLastRow) {
    enum { Width, Skew1, Skew2, Height, X, Y, Count };
    TFicheroZKV file;
    std::vector<double> numbers;
    if (!OpenSideFile(nombre, "BLW", file)) return;
    for (DString line; numbers.size() < Count && file.get_linea_CR(line);)
        if (line.strlen()) numbers.push_back(Number(line.View()));
    if (numbers.size() < Count) return;
    cellWidth = numbers[Width], cellHeight = -numbers[Height];
    firstNode = {numbers[X], numbers[Y]};
    fromLastRow = false;
}

// A guess from the numbers alone. Longitudes may run from -180 or up to 360, with a cell to spare,
// and latitudes must stay within 90. A plane at x = 500000 fails.
bool Tdem::IsInDegrees() const {
    constexpr double kEast = 360, kNorth = 90, kLargestCell = 5;
    return plane.left >= -kEast / 2 - cellWidth && plane.right <= kEast + cellWidth &&
           std::min(plane.top, plane.bottom) >= -kNorth && std::max(plane.top, plane.bottom) <= kNorth &&
           cellWidth <= kLargestCell;
}

// Many files in degrees come without one.
bool Tdem::Lee_PRJ(DString& error) {
    // The set's own PRJ comes first, then a "default.prj" in its folder, and last the guess of
    // degrees on WGS84.
    TStringNomFitx found, common = nombre;
    common.Set_nom_fitx_ext("default.prj");
    if (!FindSideFile(nombre, "PRJ", found) && !FindInAnyCase(common, found)) {
        if (!IsInDegrees()) return NotFound(error, nombre, "PRJ");
        projection.Set_Proyeccion(PROY_LatLon);
        datum = kWgs84;
        return true;
    }
    if (!projection.Lee_PRJ(found, error, datum))
        // "The program doesn't know the projection of this..."
        return Fail(error, DString(PtrIdiomaDef->Relieves[21313]) << " (" << error << ")");
    ReadAsOthersDo();
    return true;
}

// Moves the northings of the first and last nodes where DiffersFromUsualMercator says so; x stays.
// It starts from the places as they stand, so it belongs after the projection is set and once in a
// reading.
void Tdem::ReadAsOthersDo() {
    if (!DiffersFromUsualMercator(projection.Get_Proyeccion(), datum)) return;
    vector2D first = NodePlace(0, 0), last = NodePlace(columns - 1.0, rows - 1.0);
    for (vector2D* corner : {&first, &last}) corner->y = NorthingFromUsual(corner->y, projection, datum);
    PlaceCorners(first, last);
}

// The same header parser works on texts held in memory. The projection has to be in its text, as
// the guess of degrees isn't made here.
bool Tdem::ReadHeaderTexts(const DString& header, const DString& projectionText, DString& error) {
    TFicheroZKVdatos headerFile(kReadingText, header), projectionFile(kReadingText, projectionText);
    if (!Lee_HDR(headerFile, error, !nombre.es_extension("VDEM")) ||
        !projection.Lee_PRJ(projectionFile, error, datum) || !Verifica_Headers(error))
        return false;
    Calcula_Proyeccion();
    return true;
}

void Tdem::Lee_Extras() {
    TFicheroZKV file;
    if (!OpenSideFile(nombre, "EXT", file)) {
        const DString name = nombre.nom_fitx_sinext();
        if (name == "W020N90" || name == "W020N40") columnOffset = -1;  // two world tiles that lie a cell off
        return;
    }
    // An empty line ends the file's list, and lines without an assignment are passed over.
    for (DString line, key, value; file.get_linea_CR(line) && line.strlen();) {
        if (!line.Separa_Por_Asignacion(key, value)) continue;
        if (key == "offset_grid_x") columnOffset = std::clamp(value.atoi(), -INT16_MAX, INT16_MAX);
        if (key == "offset_grid_y") rowOffset = std::clamp(value.atoi(), -INT16_MAX, INT16_MAX);
    }
}

// ---- The heights

bool Tdem::Lee_Alturas(DString& error, TMonitorProc* monitor) {
    constexpr int kProgressBytes = 1 << 20;
    TStringNomFitx found;
    // BIL and DEM keep the sample size of the header. An FLT is read only without them and has 4
    // bytes a sample whatever NBITS said; a VDEM comes last.
    if (!FindSideFile(nombre, "BIL", found) && !FindSideFile(nombre, "DEM", found)) {
        if (!FindSideFile(nombre, "FLT", found))
            return FindSideFile(nombre, "VDEM", found) ? Lee_VDEM(found, error, true, monitor)
                                                       : NotFound(error, nombre, "FLT");
        bytesPerSample = sizeof(float);
    }
    TFicheroZKV file;
    if (!file.Abre(found, kReadingBytes, &error)) return false;
    // The size must agree to the byte: 1201 x 1201 samples of 2 bytes are 2884802. Doubles keep
    // the product from overflowing an int.
    if (bytesPerSample < 1 || double(file.FileSize64()) != double(columns) * rows * bytesPerSample)
        return Fail(error, PtrIdiomaDef->Relieves[65]);  // "The size of the heights file doesn't agree ..."
    if (!Crea_new_mem(error)) return false;
    // The buffer is taken out of `heights_` while it fills, so a cancelled reading leaves no
    // half-read heights there.
    std::shared_ptr<char[]> raw = std::exchange(heights_, nullptr);
    if (!file.LeeTokenBin(raw.get(), Tamanyo_Memoria(), monitor, kProgressBytes)) return Cancelled(error);
    return TakeSamples(std::move(raw), error);
}

// Brings a file's samples into the forms that are held in memory: signed 16 bits or floats, in the machine's
// order.
bool Tdem::TakeSamples(std::shared_ptr<char[]> raw, DString& error) {
    if (bytesPerSample != sizeof(int16_t) && bytesPerSample != sizeof(float))
        return Fail(error, PtrIdiomaDef->Relieves[21302]);  // "Only heights of 16 or 32 bits can be read."
    const size_t count = size_t(columns) * size_t(rows);
    heights_ = std::move(raw);
    // Used up here, so what one file stated doesn't reach the next samples.
    const Samples stated = std::exchange(samples_, Samples::Unstated);
    if (bytesPerSample == sizeof(int16_t)) {
        if (!littleEndian_)
            for (uint16_t& word : WordsOf<uint16_t>(heights_.get(), count)) word = __builtin_bswap16(word);
        // Unsigned words go up to 65535, which signed 16 bits can't hold, so they become floats.
        return stated != Samples::Unsigned || BecomeFloats(count, true, error);
    }
    if (stated == Samples::Unstated) return true;
    for (uint32_t& word : WordsOf<uint32_t>(heights_.get(), count)) {
        if (!littleEndian_) word = __builtin_bswap32(word);
        if (stated == Samples::Float) continue;
        // A float takes the same 4 bytes as the integer, so each is replaced in place. The swap
        // has to come first, as the value is read from the word.
        word = std::bit_cast<uint32_t>(stated == Samples::Signed ? float(int32_t(word)) : float(word));
    }
    return true;
}

// The first `count` samples are kept.
bool Tdem::BecomeFloats(size_t count, bool unsignedSamples, DString& error) {
    // Holds the old samples while Crea_new_mem puts new memory into `heights_`. The size is set
    // before it, as floats need twice the room.
    const std::shared_ptr<char[]> words = heights_;
    bytesPerSample = sizeof(float);
    if (!Crea_new_mem(error)) return false;
    // An unsigned 40000 is held as -25536 and comes out as 40000 again. Samples after `count` are
    // left for the caller to write.
    std::ranges::transform(
        WordsOf<int16_t>(words.get(), count), reinterpret_cast<float*>(heights_.get()),
        [=](int16_t word) { return unsignedSamples ? float(uint16_t(word)) : float(word); });
    return true;
}

// ---- Archives and plug-ins

bool Tdem::Busca_Archivos_DEM() const {
    // True when the set already lies unpacked beside the archive, header, projection and heights.
    const TStringNomFitx header = HeaderOfArchive(nombre);
    const auto exists = [&](const char* extension) {
        TStringNomFitx found;
        return FindSideFile(header, extension, found);
    };
    return exists("HDR") && exists("PRJ") && (exists("DEM") || exists("BIL"));
}

// Unpacks into the archive's own folder, and only if the set isn't there yet, so a second opening
// is quicker.
bool Tdem::Lee_Comprimido_TAR_GZ(DString& error) {
    if (!Busca_Archivos_DEM() && !Desen_TAR_GZ(nombre, nombre.npath()))
        return Fail(error, "Error unzipping the tar.gz file");
    nombre = HeaderOfArchive(nombre);
    return true;
}

bool Tdem::Lee_DEM_PlugIn(DString& error, bool withHeights, TMonitorProc* monitor) {
    DString header, projectionText;
    std::unique_ptr<char[]> data;
    // The header goes before the samples, as TakeSamples needs its counts, sample size and byte
    // order. No data is no failure, since the heights may not have been asked for.
    if (!ListaMapasPlugIn->Lee_DEMf(nombre, header, projectionText, data, error, withHeights, monitor) ||
        !ReadHeaderTexts(header, projectionText, error) || (data && !TakeSamples(std::move(data), error)))
        return false;
    return WantsNewName(*this);
}
