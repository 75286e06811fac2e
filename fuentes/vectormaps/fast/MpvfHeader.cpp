// Opening a fast map: all of its file but the cells.
#include <zlib.h>

#include <filesystem>

#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/SafePaths.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geocoding/index/TAreaElemGPS.h"
#include "geocoding/index/TIndiceGeoCodesMPVF.h"
#include "polylines/feature/RecordReader.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "polylines/layers/TGestorCapas.h"
#include "routing/network/TRedesMapa.h"
#include "vectormaps/fast/MpvfFormat.h"
#include "vectormaps/fast/TMapaVectorialFast.h"
#include "vectormaps/paint/RoofPictures.h"

namespace {

constexpr int kHighestPlausibleVersion = 1000;
constexpr int kWesternCodepage = 1252, kIdLimit = 64, kShortestText = 3;

// Sorts a version into four cases, each refusal with its own text: 3 is too old, 27 to 1000 is
// newer than mpvf::Newest, and 1001 or a negative number counts as a corrupted header.
bool CheckVersion(int version, DString& error) {
    if (version < 0 || version > kHighestPlausibleVersion)
        return Fail(error, "Wrong File Header, the file is corrupted. ");
    if (version < mpvf::Oldest)
        // "Old version mpvf file "
        return Fail(error, DString(PtrIdiomaDef->DudazUZI[24305]) << '(' << version << ')');
    if (version <= mpvf::Newest) return true;
    // "This needs a newer version..."
    error << PtrIdiomaDef->DudazUZI[49] << " (" << version << ',' << int(mpvf::Newest) << ')';
    return false;
}

// A section that begins with its own length.
template <class Length>
bool SkipSection(TFicheroZKV& file) {
    // The length counts its own bytes: with a four-byte int at position 1000 and a value of 20,
    // the next section starts at 1020. A value below 4 would lead back into the length itself and
    // is refused, as is one that runs past the end of the file.
    const long long start = file.PosActual64();
    Length length = 0;
    file >> length;
    return length >= Length(sizeof length) && length <= file.FileSize64() - start &&
           file.Posicionate64(start + length);
}

// In a folder named after the content: maps that name their icons alike don't get each other's.
TStringNomFitx UnpackIcons(const DString& name, const std::string& bytes) {
    constexpr int kWarningNumber = 100001;
    const unsigned long checksum = crc32(0, reinterpret_cast<const Bytef*>(bytes.data()), uInt(bytes.size()));
    TStringNomFitx path = TStringNomFitx::Ret_Path_AppData();
    path << "mapicons" << DString().Dsprintf("%08lx-%zu", checksum, bytes.size());
    std::error_code failure;
    std::filesystem::create_directories(path.c_str(), failure);
    path << name;
    // A missing file makes file_size answer the largest uintmax_t, which can't equal the size, so
    // the file is written. One that was cut short differs in size too and is written again.
    if (std::filesystem::file_size(path.c_str(), failure) == bytes.size()) return path;

    TFicheroZKV file;
    DString error;
    // The comma operator writes the bytes and then closes, so a failure to open or to close ends
    // in the same warning. The path is answered even then.
    if (!file.Abre(path, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary, &error) ||
        (file.PonTokenBin(bytes.data(), std::ssize(bytes)), !file.CierraEx(true, &error)))
        Warning_VarnoGPS(kWarningNumber, error, 1);
    return path;
}

}  // namespace

// Goes through the file in its stored order: place, identity, layers and the sections after them,
// then the levels. With forIndex it stops before the levels and closes the file; levels_ stays
// empty, so a later call reads the file in full.
bool TMapaVectorialFast::Lee_Cabecera(const TStringNomFitx& name, DString& error, TMonitorProc* monitor,
                                      TPolilineaCoords& border, bool forIndex) {
    if (!levels_.empty()) return true;
    if (!OpenFile(name, error, border) || !ReadSections(error, monitor, forIndex)) return false;
    if (forIndex) return file_.CierraEx(), true;
    if (!ReadLevels()) return Damaged(error);
    OpenRoofPictures();
    return true;
}

// Leaves the file at the layers.
bool TMapaVectorialFast::OpenFile(const TStringNomFitx& name, DString& error, TPolilineaCoords& border) {
    if (file_.Abierto()) file_.CierraEx();
    if (!file_.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, &error)) return false;
    nombre = name;
    file_ >> version_;
    return CheckVersion(version_, error) && ReadPlace(error) && ReadIdentity(error, border);
}

void TMapaVectorialFast::OpenRoofPictures() {
    constexpr int kWarningNumber = 13114;
    TStringNomFitx file;
    if (!FindSideFile(nombre, "rmapf", file)) return;
    auto pictures = std::make_unique<RoofPictures>();
    if (DString error; !pictures->Open(file, error)) return Warning_VarnoGPS(kWarningNumber, error, 1);
    roofPictures_ = std::move(pictures);
    paintable3D = true;
}

// A map file may name it without having read its header.
bool TMapaVectorialFast::Lee_Vectores(const TStringNomFitx& name, const TProyeccion&, int, DString& error,
                                      TMonitorProc* monitor, const char*) {
    TPolilineaCoords border;
    return Lee_Cabecera(name, error, monitor, border, false);
}

bool TMapaVectorialFast::Lee_VLAY(const TStringNomFitx& name, DString& error) {
    if (!TMapaVectorialBase::Lee_VLAY(name, error)) return false;
    return layers_->Verifica_Rango_idcapas(0, TPolilineaFast::kMostLayers - 1) ||
           Fail(error, "Wrong VLAY file: some layer ids are bigger than 14 bits");
}

bool TMapaVectorialFast::Damaged(DString& error) const { return Fail(error, DamagedFileText(file_)); }

bool TMapaVectorialFast::ReadPlace(DString& error) {
    RecordReader in(file_);
    const DString datumName = in.Text();
    if (version_ >= mpvf::WithDescription) description = TPalabrasStr(DString(in.Text()), "|", -1, true)[1];
    TPuntoCoord corners[2];
    for (TPuntoCoord& corner : corners) corner.Lee(file_, PROY_LatLon);
    const DString projectionText = in.Text();
    TRectIGd& r = projectedRect_;
    for (double* side : {&r.left, &r.bottom, &r.right, &r.top}) *side = in.Read<double>();
    // The sizes are tested as !(x > 0) so that NaN fails too, and the sum is infinite when either
    // side is. The levels later divide by this width and height.
    if (!in.Ok() || !(r.Ancho() > 0 && r.Alto() > 0) || !std::isfinite(r.Ancho() + r.Alto()) ||
        !corners[0].Rellenado() || !corners[1].Rellenado())
        return Damaged(error);

    datum = Datums->Obten_Datum_Str(datumName);
    if (datum < 0) return Fail(error, DString(PtrIdiomaDef->DudazUZI[56]) << datumName);  // "Unknown datum:"
    for (TPuntoCoord& corner : corners) corner.Convierte_Datum(datum, -1);
    extent_ = TRectCoord(corners[0], corners[1]);
    if (!projection_.Lee_IMP(projectionText, error)) return false;
    // The text of "latitude and longitude" doesn't tell metres from degrees; the rectangle's size does.
    constexpr double kLeastMetresPerDegree = 1000;
    // One degree of latitude is about 111 km. A map one degree high measures some 111000 in
    // metres, above the limit of 1000, but just 1 in degrees, below it.
    projection_.SetUnidadMetros(r.Alto() >
                                kLeastMetresPerDegree * std::abs(corners[1].Lat() - corners[0].Lat()));
    return true;
}

bool TMapaVectorialFast::ReadIdentity(DString& error, TPolilineaCoords& border) {
    RecordReader in(file_);
    if (version_ >= mpvf::WithScale) nominalScale_ = in.Read<double>();
    flags = version_ >= mpvf::WithFlags ? in.Read<int>() : 1;
    // A stored 0 becomes 1252. This must be settled before the next line: ReadPlace kept the
    // description in the file's own encoding, and ProgramText converts with codepage_.
    if (version_ >= mpvf::WithCodepage && !(codepage_ = in.Read<int>())) codepage_ = kWesternCodepage;
    description = ProgramText(description.View());

    const int languageCount = version_ >= mpvf::WithLanguages ? in.Read<int>() : 0;
    if (!in.MayReserve(languageCount, kShortestText)) return Damaged(error);
    languages.Vacia();
    for (int i = 0; i < languageCount; i++) languages.Anyade(ProgramText(DString(in.Text()).View()));
    if (version_ >= mpvf::WithIds) {
        internationalId = in.Read<int>();
        // 63 is kept, 64 becomes 1. ReadLayers asks for an id of at least 1 before it shares
        // layers, and 1 still meets that.
        if (internationalId >= kIdLimit) internationalId = 1;
        seriesId = in.Read<int>();
        if (in.Read<uint8_t>() && !Lee_Lista_Paises()) return Damaged(error);
    }
    SetLanguage();

    const int borders = version_ >= mpvf::WithLanguages ? in.Read<int>() : 0;
    if (borders > 1) return Fail(error, "Map border inconsistent");
    if (TPolilineaCoords stored; borders == 1) {
        if (!stored.Lee_Fitx(file_, PROY_LatLon)) return Damaged(error);
        // A border that was read but isn't valid is dropped without a message; the caller's border
        // stays as it was and the map still opens.
        if (DString ignored; stored.Valida(ignored)) border = stored;
    }
    return in.Ok() || Damaged(error);
}

// From version 26 a country has a byte with the count of its names, each followed by a language
// number; before that it has a single name, filed under 0. SetLanguage passes over a country
// without names.
bool TMapaVectorialFast::Lee_Lista_Paises() {
    RecordReader in(file_);
    const bool translated = version_ >= mpvf::WithLanguages;
    countryNames_.assign(std::max<int>(in.Read<short>(), 0), {});
    for (Country& country : countryNames_)
        for (int left = translated ? in.Read<uint8_t>() : 1; left > 0 && in.Ok(); left--) {
            const DString name(in.Text(), -1, codepage_);
            country.names.emplace_back(name, translated ? in.Read<uint8_t>() : 0);
        }
    return in.Ok();
}

// Rebuilds both lists from countryNames_, clearing them first, so repeated calls leave no
// duplicates. The lists run in step: countries takes the first name, localCountries the one whose
// number equals language, or else the first. With 0 Spain and 3 Espagne, language 3 gives Spain
// and Espagne.
bool TMapaVectorialFast::SetLanguage() {
    const bool known = TMapaVectorialBase::SetLanguage();
    countries.Vacia();
    localCountries.Vacia();
    for (const Country& country : countryNames_) {
        if (country.names.empty() || !country.names[0].first.strlen()) continue;
        DString local = country.names[0].first;
        countries.Anyade(local);
        for (const auto& [name, number] : country.names)
            if (number == language && name.strlen()) local = name;
        localCountries.Anyade(local);
    }
    return known;
}

// Tells the layers where their icons are: unpacked from the map itself or, when the stored size is
// 0, in the symbols folder. On success the file stands at the layers.
bool TMapaVectorialFast::ReadIcons(bool forIndex) {
    RecordReader in(file_);
    DString name = version_ >= mpvf::WithCodepage ? PlainFileName(DString(in.Text()).View())
                                                  : DString(mpvf::kUsualIconFile);
    const int size = version_ >= mpvf::WithIconFile ? in.Read<int>() : 0;
    if (!in.Ok() || !in.MayReserve(size, 1)) return false;
    if (forIndex) return file_.Skip(size);
    if (!size) {
        TStringNomFitx shipped = name;
        if (shipped.Set_Path_ExeD("symbols") && FindInAnyCase(TStringNomFitx(shipped), shipped))
            layers_->SetPathIcons(shipped);
        return true;
    }
    std::string bytes(size, '\0');
    if (!file_.LeeTokenBin(bytes.data(), size)) return false;
    if (name.strchr('.') < 0) name << ".zip";
    layers_->SetPathIcons(UnpackIcons(name, bytes));
    return true;
}

// Leaves the file at the road networks.
bool TMapaVectorialFast::ReadLayers(DString& error, TMonitorProc* monitor, bool forIndex) {
    if (!ReadIcons(forIndex)) return Damaged(error);
    // Shared layers come through GestorCapas, which gets the address of layers_ and can put
    // another object there. That is why the destructor offers them back to it first.
    const bool shareable = version_ >= mpvf::WithDescription && internationalId >= 1;
    bool read = true;
    // The texts inside the layers need the map's codepage; it returns to 0 below even when the
    // reading failed.
    file_.Codepage = codepage_;
    if (forIndex)
        layers_->SkipAllL(file_);
    else
        read = shareable ? GestorCapas.Lee(file_, nombre, &layers_, error, nullptr, monitor)
                         : layers_->LeeL(file_, error, nullptr, monitor, false);
    file_.Codepage = 0;
    layers_->fija = true;
    return read;
}

// Each section exists from a certain version on, and the tests follow the order in the file. A
// version 8 file has layers, optional networks and the coding mode, and none of the rest.
bool TMapaVectorialFast::ReadSections(DString& error, TMonitorProc* monitor, bool forIndex) {
    RecordReader in(file_);
    if (version_ >= mpvf::WithLayers && (!ReadLayers(error, monitor, forIndex) ||
                                         (in.Read<uint8_t>() && !ReadNetworks(error, monitor, forIndex))))
        return false;
    if (version_ >= mpvf::WithCodingMode) codingMode_ = in.Read<int>();
    if (version_ >= mpvf::WithCipherFields) {
        const int cipher = in.Read<int>();
        // The text is read before in.Ok() is asked, so a file that ends here is reported as
        // damaged, not as encrypted.
        if ((DString(in.Text()).strlen() || cipher) && in.Ok())
            return Fail(error, PtrIdiomaDef->Mapas[21403]);  // "The map is encrypted, and can't be opened"
    }
    if (version_ >= mpvf::WithAddressIndex && !ReadAddressIndex(monitor, forIndex)) return Damaged(error);
    if (version_ >= mpvf::WithDate) {
        for (int* part : {&creationDate.Anyo, &creationDate.Mes, &creationDate.Dia}) *part = in.Read<int>();
        creationValue = in.Read<double>();
        creationText = in.Text();
    }
    return in.Ok() || Damaged(error);
}

// An index that can't be read leaves a map without one.
bool TMapaVectorialFast::ReadAddressIndex(TMonitorProc* monitor, bool forIndex) {
    constexpr int kWarningNumber = 12001;
    uint8_t kind = mpvf::NoIndex;
    file_ >> kind;
    const long long start = file_.PosActual64();
    if (kind != mpvf::NoIndex && !SkipSection<int>(file_)) return false;
    if (kind == mpvf::NoIndex || forIndex) return true;
    if (monitor) monitor->Process = PtrIdiomaDef->Mapas[219];  // "Reading the address index"
    const long long end = file_.PosActual64();
    int places = -1;
    // Back to just after the length. With start at 1000 and a length of 100, the section ends at
    // 1100 and the index gets 96 bytes from 1004, or 92 from 1008 when places comes first.
    file_.Posicionate64(start + sizeof(int));
    if (version_ >= mpvf::WithDescription && kind == mpvf::IndexAndPlaces) file_ >> places;

    TRedesMapa* networks = GetRedesMapa();
    auto index = std::make_unique<TIndiceGeoCodesMPVF>(networks ? &networks->GetRed(false) : nullptr,
                                                       codepage_, nombre.nom_fitx_ext());
    if (DString reason; index->Lee_Fitx(file_, end - file_.PosActual64(), reason)) {
        index->SetPoiSection(places);
        // These callbacks hold a bare pointer to the map, so the index mustn't outlive it; the
        // map's destructor drops the index.
        index->locateTown = std::bind_front(&TMapaVectorialFast::EvGetPoiRect, this);
        index->kindsOfPlaces = std::bind_front(&TMapaVectorialFast::KindsOfPlaces, this);
        index->namelessPlaces = std::bind_front(&TMapaVectorialFast::NamelessPlaces, this);
        index->AreaElement().padre = this;
        addressIndex = std::move(index);
    } else {
        Warning_VarnoGPS(kWarningNumber,
                         DString("Error Reading the geocodes index ") << nombre << ": " << reason, 1);
    }
    // The index may have stopped reading anywhere, above all after an error, and the date that
    // follows must be read from its exact place.
    return file_.Posicionate64(end);
}

bool TMapaVectorialFast::ReadLevels() {
    RecordReader in(file_);
    const unsigned count = in.Read<unsigned>();
    // A negative count, read as unsigned, is huge and is refused here too.
    if (count > mpvf::kMostLevels) return false;
    std::vector<long long> positions(count);
    for (long long& position : positions) position = in.Read<long long>();
    if (!in.Ok()) return false;
    for (const long long position : positions) {
        // A level without a position is left out and the rest close up: positions 500, 0 and 900
        // give levels 0 and 1.
        if (position <= 0) continue;
        // The cell version follows from the file's: version 23 has reached five of the steps in
        // VersionCelda, which gives CellFormat::Oldest + 4.
        levels_.push_back(std::make_unique<TLevelVectorialFast>(
            file_, projectedRect_, CellFormat{codingMode_, mpvf::VersionCelda(version_)}));
        // The list is emptied because Lee_Cabecera takes any level in it as the sign of a map
        // already open.
        if (!levels_.back()->Lee(position, version_)) return levels_.clear(), false;
    }
    return true;
}
