// Writing a grid: as a header set, a DEM9 stream or a list of points, and its record in the map index.
#include "base/TMonitorProc.h"
#include "dem3d/grid/Tdem.h"
#include "dem3d/gridfiles/Dem9.h"
#include "dem3d/gridfiles/GridText.h"
#include "files/folders/SafePaths.h"
#include "files/io/FileTransaction.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/WellKnownText.h"
#include "geo/projections/kinds/Mercator.h"

using namespace gridtext;

namespace {

// Writes a loaded grid in the form its target's extension asks for, and keeps a short binary
// record of its shape and place that can be read back without the heights. GravateComo picks the
// form. The header set first works out `told`, a lattice other programs can place, and its texts
// describe that lattice while the heights go out unresampled. Its files are staged in one
// transaction and appear together at the commit; DEM9 and the point list are written straight to
// the target. Paged grids have no `heights_`, so their rows come through ReadRow as 16-bit values.
constexpr int kRecordVersion = 3;

// With more decimals where those wouldn't hold it.
DString Fixed(double value, int decimals) {
    constexpr int kPlenty = 10;
    DString text;
    text.Dsprintf("%.*f", decimals, value);
    // The text is read back to see what rounding cost. A cell of 0.3048 with 3 decimals gives
    // "0.305", which is 0.0002 off, so it becomes "0.3048000000"; 25.5 stays "25.500". With 10
    // decimals or more the first text stands.
    if (decimals < kPlenty && std::abs(Number(text.View()) - value) > 1e-8)
        text.Dsprintf("%.*f", kPlenty, value);
    return text;
}

// Exactly the characters of the text are written, without a terminating zero or an added line end,
// so callers bring their own "\r\n". The outcome is that of the close.
bool WriteText(const TStringNomFitx& name, const DString& text, DString& error) {
    TFicheroZKV file;
    if (!file.Abre(name, kWritingBytes, &error)) return false;
    file.PonTokenBin(text.c_str(), text.strlen());
    return file.CierraEx(true, &error);
}

// The one that exists in any letter case, or else a new one.
TStringNomFitx SideFile(const TStringNomFitx& beside, const char* extension) {
    // Starting from a copy of `beside` gives Cambia_Ext a whole path to work on when no such file
    // is found.
    TStringNomFitx name = beside;
    if (!FindSideFile(beside, extension, name)) name.Cambia_Ext(extension);
    return name;
}

bool HasSideFile(const TStringNomFitx& beside, const char* extension) {
    TStringNomFitx found;
    return FindSideFile(beside, extension, found);
}

// The one that reading will prefer.
TStringNomFitx HeightsFile(const TStringNomFitx& header) {
    // A BIL that is already there is written again; in every other case the heights go to a DEM,
    // new or not. Writing a DEM beside an old BIL would leave the old heights to be read.
    return SideFile(header, HasSideFile(header, "BIL") ? "BIL" : "DEM");
}

// Grava_PRJ only writes to a file, so it gets one without a name and the bytes are taken from it
// at the close. They come with a size, which is why the string is built from both.
DString Keywords(const TProyeccion& projection, int datum) {
    TFicheroZKVdatos file(TFicheroZKV::MF_Write | TFicheroZKV::MF_Text);
    DString ignored;
    projection.Grava_PRJ(file, ignored, datum);
    int size = 0;
    const FileBuffer bytes = file.Cierra_Retornando_Ptr(size);
    return DString(reinterpret_cast<const char*>(bytes.get()), size);
}

// What a ".prj" holds. Other programs take the usual keywords for metres on WGS 84, north of the equator.
DString ProjectionText(const TProyeccion& projection, int datum) {
    const bool degrees = projection.Get_Proyeccion() == PROY_LatLon, shifted = projection.TieneOffsets();
    const TZona zone = projection.Get_Zona_UTM();
    const bool northern = zone.numero > 0 && !zone.Es_Sur();
    const DString& name = Datums->See(datum).nombre;
    // Decides between our keywords and well-known text. UTM zone 30 north on WGS 84 without
    // offsets keeps the keywords; the same zone in the south, or with offsets, goes to well-known
    // text. Degrees with offsets keep the keywords on any datum.
    const bool understood = (degrees || (northern && !shifted)) && (name == "WGS 84" || name == "NAD83");
    DString unknown, text;
    if (!understood && !(degrees && shifted)) text = WellKnownText(projection, datum, unknown);
    // An empty text means either that the keywords were chosen above or that WellKnownText had no
    // words for this projection, so the keywords are also the fallback.
    return text.strlen() ? text : Keywords(projection, datum);
}

// The six lines are cell width, two zero rotations, the step from row to row, and the place of the
// first node. The step is negated because a positive cellHeight means rows going south: cells of
// 25 by 25 from (500000, 4600000) give 25, 0, 0, -25, 500000, 4600000.
DString WorldFile(const Tdem& grid) {
    const vector2D first = grid.NodePlace(0, 0);
    return DString().Dsprintf("%.15f\r\n0\r\n0\r\n%.15f\r\n%.15f\r\n%.15f\r\n", grid.cellWidth,
                              -grid.cellHeight, first.x, first.y);
}

}  // namespace

bool Tdem::GravateComo(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                       const char* options) {
    const TStringNomFitx target = name;  // it may be its own
    // Comes before the BitsLoaded check because Grava_VDEM looks for its own source of heights and
    // refuses when there is none. The options matter to this form alone.
    if (target.es_extension("vdem")) return Grava_VDEM(target, options, error, monitor);
    const bool known =
        target.es_extension("hdr") || target.es_extension("dem9") || target.es_extension("txt");
    // "Unknown dem format for saving: "
    if (!known) return Fail(error, PtrIdiomaDef->DudazUZI[24248], target);
    // "This DEM cannot be saved. "
    if (!BitsLoaded()) return Fail(error, PtrIdiomaDef->DudazUZI[24249]);
    // Saving a header set also renames the grid to it, as the VDEM form does. The DEM9 and point
    // forms below are const and leave the grid under its old name.
    if (target.es_extension("hdr")) return SaveHeaderSet(target, error, monitor);
    return target.es_extension("dem9") ? Grava_DEM9(target, error, monitor)
                                       : Grava_TXT_Punts(target, error, monitor);
}

// ---- The header set

DString Tdem::Grava_HDR(bool packed, const Tdem& lattice) const {
    // `packed` describes 16-bit samples whatever bytesPerSample says, so the caller must pass it
    // exactly when the heights are written that way.
    const bool floats = !packed && bytesPerSample == sizeof(float);
    const double hole = packed || std::isnan(noData) ? kHole : noData;
    const int decimals = lattice.projection.GetUsaMetros() ? 3 : 15;
    const vector2D first = lattice.NodePlace(0, 0);
    DString text;
    // "M" is left for one case, unpacked 16-bit heights kept as big-endian. WriteRawHeights swaps
    // bytes under the same condition, so the two must change together.
    text << "BYTEORDER     " << (packed || floats || littleEndian_ ? "I" : "M") << "\r\n";
    text << "LAYOUT        BIL\r\n";
    // The counts are the grid's own, while place and cell size below come from `lattice`, which
    // may be in another projection.
    text << "NROWS         " << rows << "\r\n";
    text << "NCOLS         " << columns << "\r\n";
    text << "NBANDS        1\r\n";
    text << "NBITS         " << (floats ? 32 : 16) << "\r\n";
    text << "ULXMAP       " << Fixed(first.x, decimals) << "\r\n";
    text << "ULYMAP       " << Fixed(first.y, decimals) << "\r\n";
    text << "XDIM         " << Fixed(lattice.cellWidth, decimals) << "\r\n";
    text << "YDIM         " << Fixed(lattice.cellHeight, decimals) << "\r\n";
    text << "NODATA       " << DString().Dsprintf("%.10g", hole) << "\r\n";
    // Other programs take 16 bits as signed only while the no-data value is negative.
    if (floats || hole >= 0) text << "PIXELTYPE     " << (floats ? "FLOAT" : "SIGNEDINT") << "\r\n";
    return text;
}

// Keywords in every case, unlike the ".prj" of a header set: this is the text that goes into a
// VDEM, for our own reading.
DString Tdem::Grava_PRJ() const { return Keywords(projection, datum); }

// Replaces a ".prj" that exists in any letter case rather than adding a second one. It is a single
// file, so it needs no transaction.
bool Tdem::SaveProjectionBeside(const TStringNomFitx& header, const TProyeccion& projection, int datum,
                                DString& error) {
    return WriteText(SideFile(header, "prj"), ProjectionText(projection, datum), error);
}

// A paged grid is written as its header says with `packed`.
bool Tdem::WriteRawHeights(const TStringNomFitx& name, DString& error, TMonitorProc* monitor) const {
    TFicheroZKV file;
    if (!file.Abre(name, kWritingBytes, &error)) return false;
    const bool swapped = heights_ && bytesPerSample == sizeof(int16_t) && !littleEndian_;
    // A paged grid counts two bytes a sample whatever bytesPerSample says, because ReadRow fills
    // 16-bit words.
    const int64_t rowBytes = int64_t{columns} * (heights_ ? bytesPerSample : int(sizeof(int16_t)));
    // The buffer is counted in words even for floats: 1000 float columns are 4000 bytes, held in
    // 2000 words and only copied, never read as numbers.
    std::vector<int16_t> words(size_t(rowBytes) / sizeof(int16_t));
    TMonitorProc::Start(monitor, rows);
    for (int row = 0; row < rows; row++) {
        if (heights_)
            std::memcpy(words.data(), heights_.get() + row * rowBytes, size_t(rowBytes));
        else
            ReadRow(row, 0, words);
        if (swapped)
            for (int16_t& word : words) word = int16_t(__builtin_bswap16(uint16_t(word)));
        if (!file.PonTokenBin(words.data(), rowBytes)) break;
        // Closing with false marks the file as not properly written; the comma then makes
        // Cancelled's answer the result.
        if (monitor && !monitor->Incre()) return file.CierraEx(false), Cancelled(error);
    }
    return file.CierraEx(true, &error);
}

bool Tdem::Grava_DEM(DString& error, TMonitorProc* monitor) {
    // "This DEM cannot be saved. "
    if (!BitsLoaded()) return Fail(error, PtrIdiomaDef->DudazUZI[24249]);
    // With these two extensions the grid's name is the heights file itself. Any other name is
    // taken for the header, and the heights file is looked up beside it. The header isn't written
    // again here.
    const bool raw = nombre.es_extension("BIL") || nombre.es_extension("HGT");
    return WriteRawHeights(raw ? nombre : HeightsFile(nombre), error, monitor);
}

// Exact at its corners, and within it but for a grid of half a continent.
bool Tdem::PlaceForOthers(Tdem& told, DString& error) const {
    // The last node is at count minus one: 1201 columns end at column 1200.
    vector2D first = NodePlace(0, 0), last = NodePlace(columns - 1.0, rows - 1.0);
    // `told` starts as the same lattice, so when others place it correctly already it is returned
    // unchanged just below.
    told.SetLattice(*this, first, columns, rows, cellWidth, cellHeight);
    if (!OthersPlaceElsewhere(projection, datum)) return true;
    ChooseForOthers(told.projection, told.datum);
    told.Calcula_Proyeccion();
    // Each corner goes through geographic coordinates into the new projection and is replaced in
    // place. Only these two opposite corners are converted; the lattice is then spread evenly
    // between them.
    for (vector2D* corner : {&first, &last}) {
        TPuntoCoord place;
        if (!ToCoord(*corner, place) || !told.ToProjected(place, *corner))
            // "Some points lie outside what this projection can show."
            return Fail(error, PtrIdiomaDef->Mapas[20602]);
        corner->y = NorthingToUsual(corner->y, told.projection, told.datum);
    }
    told.PlaceCorners(first, last);
    return true;
}

bool Tdem::SaveHeaderSet(const TStringNomFitx& target, DString& error, TMonitorProc* monitor) {
    // The target's own name stays if no file of that name exists in any letter case.
    TStringNomFitx header = target;
    FindInAnyCase(target, header);
    FileTransaction files;
    const auto write = [&](const char* extension, const DString& text) {
        return WriteText(files.Stage(SideFile(header, extension)), text, error);
    };
    Tdem told;
    // Done before anything is staged, so a grid that can't be placed fails without a file written.
    if (!PlaceForOthers(told, error)) return false;
    // Only heights in memory can be shifted here. A paged grid records zero offsets.
    const bool shifted = heights_ && (columnOffset || rowOffset);
    const DString offsets = DString("offset_grid_x=")
                            << (shifted ? columnOffset : 0)
                            << "\r\noffset_grid_y=" << (shifted ? rowOffset : 0) << "\r\n";
    // The chain stops at the first failure and Commit comes last, so a failure leaves the old set
    // in place. The header is told `!heights_` to match how the raw heights were just written. A
    // BLW is refreshed only where one exists; an EXT also when there are offsets to record, and an
    // existing one is rewritten with zeros so that old offsets don't stay in force.
    const bool saved = WriteRawHeights(files.Stage(HeightsFile(header)), error, monitor) &&
                       WriteText(files.Stage(header), Grava_HDR(!heights_, told), error) &&
                       write("prj", ProjectionText(told.projection, told.datum)) &&
                       (!HasSideFile(header, "BLW") || write("BLW", WorldFile(told))) &&
                       (!(shifted || HasSideFile(header, "EXT")) || write("EXT", offsets)) &&
                       files.Commit(error);
    // Renamed only after the commit, so that a failed save leaves the grid tied to its former
    // files.
    if (saved) nombre = header;
    return saved;
}

// ---- Other forms

bool Tdem::Grava_DEM9(const TStringNomFitx& target, DString& error, TMonitorProc* monitor) const {
    constexpr int kProgressBytes = 1 << 20;
    // "This DEM cannot be saved. "
    if (!heights_ || bytesPerSample != sizeof(int16_t)) return Fail(error, PtrIdiomaDef->DudazUZI[24249]);
    // The packer takes the grid as one block, so it is gathered whole: 3601 by 3601 nodes need
    // about 26 MB. The factors are widened before multiplying, which keeps the product out of int
    // range.
    std::vector<int16_t> copy(size_t(columns) * size_t(rows));
    for (int row = 0; row < rows; row++)
        ReadRow(row, 0, std::span(copy).subspan(size_t(row) * size_t(columns), size_t(columns)));
    TDem9Compresor packer;
    packer.Comprime(columns, rows, columns, copy.data());
    TFicheroZKV file;
    if (!file.Abre(target, kWritingBytes, &error)) return false;
    // The result of the write goes into the close, which thus knows whether the file is complete.
    // A stop asked for by the user also counts as failure, even if all bytes went out.
    return file.CierraEx(
               file.PonTokenBin(packer.output.data(), std::ssize(packer.output), monitor, kProgressBytes),
               &error) &&
           !TMonitorProc::HayStop(monitor);
}

bool Tdem::Grava_TXT_Punts(const TStringNomFitx& target, DString& error, TMonitorProc* monitor) const {
    constexpr float kLowestWritten = -777;
    // An export projection brings its own datum with it; the two are taken together or not at all.
    const bool chosen = !ProyeccionExport.Es_NULL();
    const TProyeccion& written = chosen ? ProyeccionExport : projection;
    const int writtenDatum = chosen ? DatumExport : datum, decimals = written.GetUsaMetros() ? 3 : 7;
    TFicheroZKV file;
    if (!file.Abre(target, kWritingBytes, &error)) return false;
    TMonitorProc::Start(monitor, rows);
    std::vector<float> heights(static_cast<size_t>(columns));
    // Counts written points, not nodes, so the numbering starts at 1 and has no gaps where nodes
    // are skipped.
    long long count = 0;
    for (int row = 0; row < rows; row++) {
        ReadRow(row, 0, heights);
        for (int column = 0; column < columns; column++) {
            const float height = heights[size_t(column)];
            // Put as a negation so that NaN is skipped too, along with -777 and everything below
            // it.
            if (!(height > kLowestWritten)) continue;
            vector2D at = NodePlace(column, row);
            if (TPuntoCoord point; chosen) {
                // A node that can't be turned into coordinates, or that the export projection
                // can't show, is left out and the list goes on.
                if (!Obten_Coord(column, row, point)) continue;
                point.Convierte_Datum(-1, writtenDatum);
                if (!written.Coords_a_Proyeccion(point, at, writtenDatum)) continue;
            }
            file.fprintf("%lld  %.*f  %.*f  %.3f  0\r\n", ++count, decimals, at.x, decimals, at.y, height);
        }
        if (monitor && !monitor->Incre()) return file.CierraEx(false), Cancelled(error);
    }
    return file.CierraEx(true, &error);
}

// ---- The record of the map index

bool Tdem::Guarda_Cabecera_Binario(TFicheroZKV& file) const {
    constexpr int kReserved = 0;
    DString projectionText, datumName;
    projection.Guarda_IMP(projectionText);
    // A datum missing from the list is still recorded, by number: 999 becomes
    // "ErrorDatumUnknown-999".
    if (Datums->Existe(datum))
        Datums->Obten_Str(datumName, datum);
    else
        datumName << "ErrorDatumUnknown-" << datum;
    // Lee_Cabecera_Binario reads these fields in this same order, with no names or lengths to help
    // it. The two reserved numbers belong to versions 2 and 3, one each. Any change of layout
    // needs a higher version and a matching step in the reading.
    file << kRecordVersion << rows << columns << cellWidth << cellHeight << plane.left << plane.bottom
         << plane.right << plane.top << projectionText << datumName << kReserved << kReserved;
    return true;
}

// The grid's `nombre` must be set beforehand, since the record doesn't hold it and it decides
// whether the grid is paged. On failure the fields may already hold what was read.
bool Tdem::Lee_Cabecera_Binario(TFicheroZKV& file) {
    int version, reserved;
    vector2D first, second;
    DString projectionText, datumName, ignored;
    file >> version;
    if (version > kRecordVersion) return false;
    file >> rows >> columns >> cellWidth >> cellHeight >> first.x >> first.y >> second.x >> second.y >>
        projectionText >> datumName;
    // Each version after the first added one number: version 1 has none to skip, version 3 has
    // two.
    for (int since = 2; since <= version; since++) file >> reserved;
    plane = TRectIGd(first, second);
    bytesPerSample = sizeof(int16_t);
    paged_ = nombre.es_extension("VDEM");
    datum = Datums->Obten_Datum_Str(datumName);
    // The projection is only parsed, and the headers only checked, once the counts and the datum
    // have passed.
    if (rows < 1 || columns < 1 || datum < 0 || !projection.Lee_IMP(projectionText, ignored) ||
        !Verifica_Headers(ignored))
        return false;
    Calcula_Proyeccion();
    return true;
}
