// The file that keeps the index between runs.
#include "files/folders/TFitxUtils.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/index/IndexContents.h"
#include "mapindex/index/TDemIndex.h"
#include "maps/element/TVecSubMapas.h"

namespace {

// Stores the contents of the index in one binary file and reads them back. Nothing marks where a
// section starts, so the readers must take them in the order in which Guarda_Fichero_Indice puts
// them: version, language, maps, date of the borders, countries, models, data files, unreadable
// maps, titles, numbers held. The readers fill one IndexContents in turn, and the first failure
// ends the reading. The caller's contents are replaced only after the whole file was read.
constexpr int kVersion = 15, kMostCountries = 500, kDateBytes = 28;
constexpr int kReading = TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary,
              kWriting = TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary;

// Written into the index and compared by ReadAll, which finds the index outdated when the borders
// have another date.
TTemps BordersDate() {
    TStringNomFitx borders = "borders.dat";
    borders.Set_Path_Exe();
    TTemps date;
    TFitxUtils::Obten_Fecha(borders, date);
    return date;
}

long long Left(TFicheroZKV& file) { return file.FileSize64() - file.PosActual64(); }

// A count of records that the rest of the file can hold.
bool ReadCount(TFicheroZKV& file, int& count) {
    if (Left(file) < int(sizeof count)) return false;
    file >> count;
    // The smallest field takes 4 bytes, so with 40 bytes left a count of 10 passes, and 11 or -1
    // is refused. This keeps a damaged count from causing a huge resize or a very long loop in the
    // callers.
    return count >= 0 && count <= Left(file) / int(sizeof count);
}

// Goes down into the submaps, where there are any. The matrix is made only if the projections
// could be worked out; a map where that fails stays in the index, as the error is dropped.
void Calibrate(TMapa& map) {
    if (DString ignored; map.Calcula_Proyecciones_Calibracion(ignored)) map.Crea_Matriz();
    for (int i = 0; map.subMaps && i < map.subMaps->maps.Numero(); i++) Calibrate(map.subMaps->maps[i]);
}

bool ReadMaps(TFicheroZKV& file, IndexContents& contents, DString& error) {
    int total, count;
    // Maps and models together, which is read just to get past it: 3 maps and 2 models stand as 5,
    // then 3.
    file >> total;
    if (!ReadCount(file, count)) return false;
    while (count--) {
        // The entry is in the list before it is read. A failure leaves it there half filled, which
        // does no harm because Abre_Fichero_Indice then drops the whole list.
        TChartIndex& map = *contents.maps.emplace_back(std::make_shared<TChartIndex>());
        file >> map.nombre;
        // Undoes the CodificaNomFitx of MapRecord. Names of maps and models are stored encoded,
        // those in the other sections as they are.
        map.nombre.DescodificaNomFitx();
        if (!map.Lee_IMP_Binario(file, error) || Left(file) < kDateBytes) {
            error << " [ fails reading map bin: " << map.nombre << " ]";
            return false;
        }
        file >> map.fileDate;
        Calibrate(map);
        map.Settle();
    }
    contents.SortMaps();
    return true;
}

bool ReadModels(TFicheroZKV& file, IndexContents& contents, DString& error) {
    int count;
    if (!ReadCount(file, count)) return false;
    while (count--) {
        TDemIndex& model = *contents.models.emplace_back(std::make_shared<TDemIndex>());
        TStringNomFitx name;
        file >> name;
        name.DescodificaNomFitx();
        if (!model.Lee_Cabecera_Binario(file) || Left(file) < kDateBytes) {
            error << " fails reading dem bin: " << name;
            return false;
        }
        model.nombre = name;
        // WriteModel puts a date here, so it must be read for the next record to start at the
        // right place. Nothing needs it, since a scan keeps a known model whatever its date.
        TTemps unused;
        file >> unused;
    }
    contents.SortModels();
    return true;
}

bool ReadCountries(TFicheroZKV& file, IndexContents& contents, DString& error) {
    // Zero, so that the message below has a number to show where ReadCount fails before it has
    // read one.
    int count = 0;
    // The writer stops at the same limit, so raising it makes files that a program with the lower
    // limit calls damaged.
    if (!ReadCount(file, count) || count > kMostCountries) {
        error << " fails, npaises=" << count;
        return false;
    }
    contents.countries.resize(size_t(count));
    for (TPaisIndice& country : contents.countries)
        file >> country.name >> country.file >> country.internationalId >> country.seriesId >>
            country.displayName;
    return true;
}

bool ReadObjects(TFicheroZKV& file, IndexContents& contents) {
    int count;
    if (!ReadCount(file, count)) return false;
    while (count--) {
        TIndexElemRect& entry = contents.objects.emplace_back();
        int kind;
        float west, south, east, north;
        bool hasSummary;
        file >> entry.file >> kind >> west >> south >> east >> north >> entry.date;
        // Checked before the flag is read, so that a file cut off within a record isn't taken for
        // one without a summary.
        if (file.eof()) return false;
        file >> hasSummary;
        entry.kind = TTipoObjetoGPS(kind);
        // The corners are stored as floats, so an extent comes back rounded to that precision.
        entry.extent.Importa_LatLon84(west, south, east, north);
        if (hasSummary && !entry.summary.emplace().LeeBinIM(file)) return false;
    }
    return true;
}

// Files of earlier versions end before them.
bool ReadUnreadable(TFicheroZKV& file, IndexContents& contents) {
    int count = 0;
    // With nothing left the list stays empty and that is no failure; with 1 to 3 bytes left
    // ReadCount refuses the file.
    if (!Left(file)) return true;
    if (!ReadCount(file, count)) return false;
    contents.unreadable.resize(size_t(count));
    for (UnreadableMap& map : contents.unreadable) file >> map.file >> map.date;
    return true;
}

// Only objects with a title are listed, by their position: if of five objects just the fourth has
// one, the file holds 1, 3 and the title. So the objects must have been read before, and still be
// in the order in which they were written.
bool ReadTitles(TFicheroZKV& file, IndexContents& contents) {
    int count = 0;
    if (!ReadCount(file, count)) return false;
    while (count--) {
        int position;
        DString title;
        file >> position >> title;
        if (position < 0 || size_t(position) >= contents.objects.size()) return false;
        contents.objects[size_t(position)].title = title;
    }
    return true;
}

bool ReadNumbersHeld(TFicheroZKV& file, IndexContents& contents) {
    int count = 0;
    // There must be three numbers for each object. ReadCount has made sure of 4 bytes a record,
    // but these take 12, so 10 objects need 120 bytes.
    if (!ReadCount(file, count) || size_t(count) != contents.objects.size() ||
        Left(file) / int(3 * sizeof count) < count)
        return false;
    for (TIndexElemRect& entry : contents.objects)
        file >> entry.tracks >> entry.routes >> entry.waypointFiles;
    return true;
}

// Files of earlier versions end before one of these: then all data files are read anew by the next scan.
bool ReadAboutObjects(TFicheroZKV& file, IndexContents& contents) {
    // In the order of the file. The end of the file is accepted before either of the two, but not
    // within one.
    for (const auto read : {ReadTitles, ReadNumbersHeld}) {
        if (!Left(file)) {
            for (TIndexElemRect& entry : contents.objects) entry.date = {};
            break;
        }
        if (!read(file, contents)) return false;
    }
    return true;
}

void WriteTitles(TFicheroZKV& file, const std::vector<TIndexElemRect>& objects) {
    // Must count by the same test as the loop below, or the reader would lose its place.
    file << int(std::ranges::count_if(objects, [](const auto& entry) { return entry.title.strlen() > 0; }));
    for (size_t i = 0; i < objects.size(); i++)
        if (objects[i].title.strlen()) file << int(i) << objects[i].title;
}

void WriteNumbersHeld(TFicheroZKV& file, const std::vector<TIndexElemRect>& objects) {
    // The reader knows this number already, and uses it to see that both sections speak of the
    // same objects.
    file << int(objects.size());
    for (const TIndexElemRect& entry : objects) file << entry.tracks << entry.routes << entry.waypointFiles;
}

IndexFileState ReadAll(TFicheroZKV& file, IndexContents& contents, DString& error) {
    using enum IndexFileState;
    constexpr double kSameBordersSeconds = 86400;
    int version;
    DString language;
    file >> version;
    if (version != kVersion) {
        error << "version != VERSION_ACTUAL "
              << " version= " << version;
        return Damaged;
    }
    file >> language;
    if (language != TIdiomaDef::NomCurtIdioma2()) return Outdated;
    if (!ReadMaps(file, contents, error)) return Damaged;

    TTemps borders;
    file >> borders;
    // Dates 23 hours apart pass, 25 hours apart don't. The test is negated so that a difference
    // that is not a number also makes the index outdated.
    if (const double apart = TimeDifference(borders, BordersDate());
        !(std::abs(apart) <= kSameBordersSeconds)) {
        error << " fails in fechaBorders dif=" << apart;
        return Outdated;
    }
    // The order is that of the file, and the && stops at the first section that fails, as the
    // place of the next is then unknown.
    const bool whole = ReadCountries(file, contents, error) && ReadModels(file, contents, error) &&
                       ReadObjects(file, contents) && ReadUnreadable(file, contents) &&
                       ReadAboutObjects(file, contents);
    return whole ? Read : Damaged;
}

// A map whose calibration has no record is left out, and found anew by each scan.
std::string MapRecord(TChartIndex& map) {
    // The record is built in memory, so a map that fails halfway leaves nothing of itself in the
    // index file.
    TFicheroZKVdatos record(kWriting);
    // A copy gets encoded, because the entry itself may be shared with an index that is in use.
    TStringNomFitx name = map.nombre;
    name.CodificaNomFitx();
    record << name;
    DString ignored;
    if (map.datum < 0 || !map.Guarda_IMP_Binario(record, ignored)) return {};
    record << map.fileDate;
    int size = 0;
    const FileBuffer bytes = record.Cierra_Retornando_Ptr(size);
    // Built with its size, since the bytes may contain zeros. An empty string tells the caller
    // that there is no record.
    return bytes ? std::string(reinterpret_cast<const char*>(bytes.get()), size_t(size)) : std::string();
}

void WriteModel(TFicheroZKV& file, const TDemIndex& model) {
    TStringNomFitx name = model.nombre;
    name.CodificaNomFitx();
    TTempsUTC date;
    TFitxUtils::Obten_Fecha(model.nombre, date);
    file << name;
    model.Guarda_Cabecera_Binario(file);
    file << date;
}

// Title and numbers held are not written here: they have sections of their own at the end, where
// older files simply stop.
void WriteObject(TFicheroZKV& file, const TIndexElemRect& entry) {
    double west, south, east, north;
    entry.extent.Exporta_LatLon84(west, south, east, north);
    file << entry.file << int(entry.kind) << float(west) << float(south) << float(east) << float(north)
         << entry.date << entry.summary.has_value();
    if (entry.summary) entry.summary->GuardaBinIM(file);
}

}  // namespace

IndexFileState Abre_Fichero_Indice(const TStringNomFitx& name, IndexContents& contents, DString& error) {
    TFicheroZKV file;
    if (!file.Abre(name, kReading)) {
        error = "Error opening index file";
        return IndexFileState::Absent;
    }
    // Filled apart from the caller's contents, which stay as they were when the file is outdated
    // or damaged. On success the lists of folders are replaced by empty ones too, so the next
    // ScanChangedFolders goes by its `indexed` date.
    IndexContents read;
    try {
        const IndexFileState state = ReadAll(file, read, error);
        if (state == IndexFileState::Read) contents = std::move(read);
        return state;
    } catch (...) {
        return IndexFileState::Damaged;
    }
}

bool Guarda_Fichero_Indice(const TStringNomFitx& name, const IndexContents& contents, DString& error) {
    const int models = int(contents.models.size());
    std::string maps;
    int count = 0;
    // The number of maps stands before their records and is known only after trying each one, so
    // the records are gathered first. Countries of a map without a record are still written; the
    // next scan that updates the maps drops them as orphans.
    for (const auto& map : contents.maps) {
        const std::string record = MapRecord(*map);
        maps += record;
        count += !record.empty();
    }
    TFicheroZKV file;
    if (!file.Abre(name, kWriting | TFicheroZKV::MF_Safe, &error)) return false;
    file << kVersion << TIdiomaDef::NomCurtIdioma2() << count + models << count;
    file.PonTokenBin(maps.data(), std::ssize(maps));

    // Countries beyond the limit are left out, as ReadCountries would refuse the whole file for
    // them.
    const int countries = std::min(int(contents.countries.size()), kMostCountries);
    file << BordersDate() << countries;
    for (const TPaisIndice& country : std::span(contents.countries).first(size_t(countries)))
        file << country.name << country.file << country.internationalId << country.seriesId
             << country.displayName;
    file << models;
    for (const auto& model : contents.models) WriteModel(file, *model);
    file << int(contents.objects.size());
    for (const TIndexElemRect& entry : contents.objects) WriteObject(file, entry);
    file << int(contents.unreadable.size());
    for (const UnreadableMap& map : contents.unreadable) file << map.file << map.date;
    WriteTitles(file, contents.objects);
    WriteNumbersHeld(file, contents.objects);
    // The writes above aren't checked one by one; what closing returns is the result of the
    // saving.
    return file.CierraEx(true, &error);
}
