/*
 * Reads a photo's tags, place and thumbnail from its file, lets the user change the comment and
 * the place, and writes them back. A new comment goes into `exif` at once, whereas the place stays
 * in `position` until `PutPlaceInto` merges it into a copy of the tags. `Lee` and `GravateComo`
 * note the file's time and comment, which `ReplacesOthersWork` later compares with the disk.
 * `WriteChanges` and `TakeChanges` are a pair that carries unsaved changes over in a small file.
 * For the property list, each tag becomes a registered field whose key holds its number, by which
 * the field's methods find the tag again.
 */
#include "charts/photos/TFoto.h"

#include <cmath>

#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "elements/TCoordsManager.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/io/DiskPath.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "geo/positions/TRectCoord.h"
#include "settings/TConfig.h"

namespace {

enum TreeIcon { ICON_Photo = 8, ICON_PlacedPhoto = 23 };
constexpr int kMovable = 2;
constexpr double kRowsInTree = 2.6;
// `GetCampoDeExifTag` builds the keys with it and `HeldNumberOf` recognizes them by it, so both
// must use the same one.
constexpr std::string_view kFieldPrefix = "Exif::";
const TTifTag kComment{EXIF_Photo, TAG_UserComment};

// The tags that tell a person something. The others describe the file.
struct ShownTag {
    uint16_t number;
    LanguageText name;
    // Tags are compared by this number and not by the plain one, so the table has to go through
    // the same conversion.
    int Held() const { return TTifTag{.number = number}.HeldNumber(); }
};
constexpr ShownTag kShownTags[] = {
    {270, TIdiomaDefGPS::Fotos(100)},    // "Description"
    {271, TIdiomaDefGPS::Fotos(101)},    // "Make of the camera"
    {272, TIdiomaDefGPS::Fotos(102)},    // "Model of the camera"
    {305, TIdiomaDefGPS::Fotos(103)},    // "Software"
    {306, TIdiomaDefGPS::Fotos(104)},    // "Last change"
    {18246, TIdiomaDefGPS::Fotos(105)},  // "Rating"
    {33434, TIdiomaDefGPS::Fotos(106)},  // "Exposure time (s)"
    {33437, TIdiomaDefGPS::Fotos(107)},  // "F-number"
    {34855, TIdiomaDefGPS::Fotos(108)},  // "ISO speed"
    {36867, TIdiomaDefGPS::Fotos(109)},  // "Taken"
    {37380, TIdiomaDefGPS::Fotos(110)},  // "Exposure compensation"
    {37382, TIdiomaDefGPS::Fotos(111)},  // "Distance of the subject (m)"
    {37386, TIdiomaDefGPS::Fotos(112)},  // "Focal length (mm)"
    {37510, TIdiomaDefGPS::Fotos(113)},  // "Comment"
    {40091, TIdiomaDefGPS::Fotos(114)},  // "Title"
    {40092, TIdiomaDefGPS::Fotos(113)},  // "Comment"
    {40094, TIdiomaDefGPS::Fotos(115)},  // "Keywords"
    {40095, TIdiomaDefGPS::Fotos(116)},  // "Subject"
    {40962, TIdiomaDefGPS::Fotos(117)},  // "Width (pixels)"
    {40963, TIdiomaDefGPS::Fotos(118)},  // "Height (pixels)"
};

const ShownTag* ShownTagOf(int held) {  // null: it isn't shown
    const auto found = std::ranges::find(kShownTags, held, &ShownTag::Held);
    return found != std::end(kShownTags) ? found : nullptr;
}

// "5.9" for "5.9000".
DString WithoutLastZeros(const DString& number) {
    std::string_view digits = number.View();
    // A whole number must keep its zeros: "100" would become "1". With a separator, "100,0" loses
    // the zero and then the comma.
    if (digits.find_first_of(".,") == digits.npos) return number;
    digits = digits.substr(0, digits.find_last_not_of('0') + 1);
    if (digits.ends_with('.') || digits.ends_with(',')) digits.remove_suffix(1);
    return DString(digits.data(), int(digits.size()));
}

DString TextOf(const TTifTag& tag) {
    DString text = tag.StrDescriptDatos();
    if (ShownTagOf(tag.HeldNumber())) {
        // Some cameras fill a number up with a zero: "100,0".
        if (tag.type == TTifTag::Short) text = DString() << tag.GetValue();
        if (tag.type == TTifTag::Rational || tag.type == TTifTag::SRational) text = WithoutLastZeros(text);
    }
    constexpr int kExposureTime = 33434;
    constexpr double kLongest = 0.3;  // that cameras show as a fraction, such as 1/75
    // 0.0125 s becomes "1/80", while 0.5 s stays a decimal number. An empty or zero value keeps
    // its text, which also avoids a division by zero.
    if (tag.number == kExposureTime && tag.type == TTifTag::Rational)
        if (const auto seconds = tag.GetURationals();
            !seconds.empty() && seconds[0] > 0 && seconds[0] < kLongest)
            text.Dsprintf("1/%.0f", 1 / seconds[0]);
    // A date that can't be read stays as the tag has it.
    if (tag.number == TAG_DateTime || tag.number == TAG_DateTimeOriginal)  // as all dates are shown
        if (TTemps time; time.Lee_Fecha_aaaa_mm_dd_hora(text, " :")) time.A_str_dd_mm_aaaa_hora(text);
    return text;
}

// -1: it is no field of a tag.
int HeldNumberOf(TEnumCampo field) {
    // Only registered fields have a key: "Exif::271" gives 271, and a built-in field such as
    // `CAMPO_PhotoName` gives -1.
    const char* const key = field >= CAMPO_FirstRegistered ? IDCampoRegistrado(field) : nullptr;
    return key && std::string_view(key).starts_with(kFieldPrefix) ? std::atoi(key + kFieldPrefix.size()) : -1;
}

std::filesystem::file_time_type WhenWritten(const TStringNomFitx& file) {
    // With an error code the call doesn't throw; a file that can't be read gives the earliest time
    // there is.
    std::error_code missing;
    return std::filesystem::last_write_time(DiskPath(file), missing);
}

// A missing comment and an empty one give the same text, so they count as equal when comments are
// compared.
DString CommentIn(const TJpegExif& tags) {
    const TTifTag* const comment = tags.BuscaTag(EXIF_Photo, TAG_UserComment);
    return comment ? comment->StrDescriptDatos() : DString();
}

}  // namespace

TFoto::TFoto(TElementoGPS* parent) : TElementoGPS(OBJ_Photo, parent) {
    nombre = PtrIdiomaDef->Fotos[27];  // "Photos"
    bits.visible = true;
}

// ---- Its file

bool TFoto::Lee(const TStringNomFitx& file, DString& error, TMonitorProc*) {
    nombre = file;
    // Taken before the file is read: if another program writes in between, the times differ later
    // and the change is noticed.
    written = WhenWritten(file);
    bits.nuevo = false;
    std::vector<uint8_t> embedded;
    DString unplaced;
    const bool opened = exif.Abre(file, error, &embedded);
    // A photo without a place is no error, so that text is dropped and `position` stays empty.
    if (opened) exif.GetCoordinates(position, unplaced);
    writtenComment_ = CommentIn(exif);
    // The thumbnail inside the file is tried first; only if it is of no use is one made from the
    // whole picture. Both get the orientation from the tags. If neither works, the photo counts as
    // unread, though its name and tags are set by then.
    if (!opened || !(thumbnail.Take(std::move(embedded), exif.GetOrientation()) ||
                     thumbnail.MakeFrom(file, exif.GetOrientation(), error))) {
        error << " " << file;
        return false;
    }
    // Earlier steps may have left a text that no longer matters.
    error = "";
    TeGuarde();
    return true;
}

// Tags that tell the place already stay as the camera wrote them.
bool TFoto::PutPlaceInto(TJpegExif& tags) const {
    // Tags with a place lose it if the photo has none. A photo whose place or height differs from
    // the tags', or whose tags have none, writes its own. If both agree, or neither has a place,
    // nothing is touched and the result is false.
    TPuntoCoord stored;
    DString none;
    const bool placed = tags.GetCoordinates(stored, none);
    if (placed && !Tiene_Coordenadas())  // saved, and then undone
        return tags.RemoveCoordinates(), true;
    return Tiene_Coordenadas() && !(placed && stored == position && stored.alt == position.alt) &&
           tags.GuardaCoordinates(position);
}

bool TFoto::GravateComo(const TStringNomFitx& file, DString& error, TMonitorProc*, const char*) {
    // Works on a copy, so that a failed save leaves the photo and its unsaved changes as they
    // were.
    TJpegExif tags = exif;
    const bool placedHere = PutPlaceInto(tags);
    // `nombre` is still the old file here, from which the picture is copied; it may change only
    // after this has succeeded.
    if (!tags.SaveCopy(nombre, file, error)) {
        if (error.strstr(file) < 0) error = DString(file) << ": " << error;
        return false;
    }
    exif = std::move(tags);
    // Else it is where another program may have put it since.
    if (DString none; !placedHere && !exif.GetCoordinates(position, none)) position = TPuntoCoord();
    nombre = file;
    // Noted anew, or the next save would take this one for the work of another program.
    written = WhenWritten(file);
    writtenComment_ = CommentIn(exif);
    TeGuarde();
    return true;
}

// Only what was changed is put into the file as it is by then.
bool TFoto::ReplacesOthersWork() const {
    // True only if saving would overwrite a comment that someone else has changed in the meantime.
    // The cheap questions come first: the file is opened only if the comment was changed here and
    // the file's time is another. A file that can't be opened gives false.
    TJpegExif now;
    DString error;
    return exif.IsChanged(EXIF_Photo, TAG_UserComment) && WhenWritten(nombre) != written &&
           now.Abre(nombre, error) && CommentIn(now) != writtenComment_;
}

// Nothing of what is as it was: others may have changed that by the next start. An empty comment, or a GPS
// version without a place, stands for one that was removed.
bool TFoto::WriteChanges(const TStringNomFitx& file, DString& error) const {
    constexpr int kWrite = TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary;
    constexpr std::string_view kNoPicture("\xFF\xD8\xFF\xDA\0\0", 6);  // a JPEG file up to where it begins
    // The photo itself stays untouched; only this copy is stripped down to the changes.
    TJpegExif tags = exif;
    if (!exif.IsChanged(EXIF_Photo, TAG_UserComment))
        tags.RemoveTag(EXIF_Photo, TAG_UserComment);
    else if (!exif.BuscaTag(EXIF_Photo, TAG_UserComment))
        tags.SetTag(TTifTag::Comment(""));
    // The version tag is the sign for `TakeChanges` that the place was changed. Without it,
    // coordinates that are still among the tags are ignored there.
    if (PutPlaceInto(tags))
        tags.SetTag(TTifTag::Bytes(EXIF_Gps, TAG_GpsVersion, {2, 0, 0, 0}));
    else
        tags.RemoveTag(EXIF_Gps, TAG_GpsVersion);
    // First the file with an empty picture, then the tags into that same file, as `SaveCopy` needs
    // a JPEG file to start from.
    return SaveFile(
               file, kWrite, error,
               [&](TFicheroZKV& f) { return f.PonTokenBin(kNoPicture.data(), std::ssize(kNoPicture)); }) &&
           tags.SaveCopy(file, file, error);
}

bool TFoto::TakeChanges(const TStringNomFitx& file, DString& error) {
    TJpegExif tags;
    // Refused before anything is changed, so after false the photo is as it was.
    if (!tags.Abre(file, error) || tags.IsOfAnotherPhoto(exif)) return false;
    TPuntoCoord place;
    DString none;
    // Three cases: no version tag leaves the place alone, one with coordinates sets it, and one
    // without them clears it.
    if (tags.BuscaTag(EXIF_Gps, TAG_GpsVersion))
        position = tags.GetCoordinates(place, none) ? place : TPuntoCoord();
    // Likewise for the comment: none leaves the photo's own, a text replaces it, and an empty one
    // removes it.
    const TTifTag* const comment = tags.BuscaTag(EXIF_Photo, TAG_UserComment);
    if (comment && comment->StrDescriptDatos().strlen()) {
        // It was read from a file, but not from the photo's own, so it has to be marked as still
        // unsaved.
        TTifTag unsaved = *comment;
        unsaved.changed = true;
        exif.SetTag(std::move(unsaved));
    } else if (comment) {
        exif.RemoveTag(EXIF_Photo, TAG_UserComment);
    }
    // What was taken over isn't in the photo's file yet.
    TeModifique();
    return true;
}

bool TFoto::Clonate(TParamsClonate& p) const {
    auto* const copy = dynamic_cast<TFoto*>(p.destino);
    if (!copy) return false;
    copy->nombre = nombre;
    copy->position = position;
    return true;
}

// ---- In the tree

TDibIG* TFoto::GetIcon(int& index, TStringNomFitx&) {
    index = Tiene_Coordenadas() ? ICON_PlacedPhoto : ICON_Photo;
    return thumbnail.Picture();
}

double TFoto::GetHeightOnTreeView() {
    return DString(Config->Campos.Campos_Resumen_Track_).strlen() ? kRowsInTree : -1;
}

size_t TFoto::MemoriaUsada() {
    return sizeof *this + thumbnail.PackedBytes() + exif.Tags().size() * sizeof(TTifTag);
}

int TFoto::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    menu.Anyade_Comanda(CMD_ShowPhoto, true);
    if (Tiene_Coordenadas()) menu.Anyade_Comanda(CMD_ZoomToElement);
    menu.Anyade_Comanda(CMD_Properties);
    if (!(flags & kMenuWithoutFileCommands))
        for (const int command : {CMD_SaveFile, CMD_SaveAs, CMD_ShowInFileBrowser})
            menu.Anyade_Comanda(command);
    // A photo in a folder is closed together with that folder.
    if (!padre || padre->Tipo() != OBJ_PhotoFolder) menu.Anyade_Comanda(CMD_CloseFile);
    return true;
}

// ---- Time and place

bool TFoto::GetElemTime(TTempsUTC& t) {
    TTempsLocal local;
    // Without a date the result is false, and `t` isn't touched.
    if (DString error; !exif.GetDate(local, error)) return false;
    // The zone that the tags name comes first; only without one is the time converted with no zone
    // given.
    const auto zone = exif.GetTimeZone();
    zone ? Pasa_a_UTC(local, t, *zone) : Pasa_a_UTC(local, t);
    return true;
}

bool TFoto::Incre_Extremos(TRectCoord& area) {
    if (Tiene_Coordenadas()) area.Incrementa(position);
    return Tiene_Coordenadas();
}

void TFoto::Cambia_Datums_Todo(int from, int to) {
    if (Tiene_Coordenadas()) position.Convierte_Datum(from, to);
}

int TFoto::Dragable(int, int) { return kMovable; }

bool TFoto::Desplaza_a(TPuntoCoord& place, int, EMoveFlags flags) {
    // Only a question whether it can be moved, so nothing may change. The next line protects a
    // place that the photo already has.
    if (flags & DESPL_Try) return true;
    if (flags & DESPL_WithoutPosition && Tiene_Coordenadas()) return false;
    position = place;
    TeModifique();
    return true;
}

bool TFoto::Aceptas_Drag(TElementoGPS& e, bool drop) {
    return drop && (e.Tipo() == OBJ_Track || e.Tipo() == OBJ_Waypoint);
}

bool TFoto::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString&) {
    // Must come before the waypoint is taken over: after false it still belongs to the caller.
    if (p.copia || child.Tipo() != OBJ_Waypoint) return false;
    // Deletes the waypoint on return, so its place is copied before that.
    const std::unique_ptr<TElementoGPS> waypoint(&child);
    position = *waypoint->CoordPtr(-1);
    // Two decimals are kept: 123.4567 becomes 123.46.
    position.alt = std::round(position.alt * 100) / 100;
    // The waypoint is gone after this, so the caller is given the photo in its stead.
    p.copied = this;
    TeModifique();
    return true;
}

// ---- Fields

TEnumCampo TFoto::GetCampoDeExifTag(const TTifTag& tag) {
    // A tag held as 271 is registered as "Exif::271", from which `HeldNumberOf` gets 271 back. For
    // a shown tag the name is a reference in braces, a letter and a number, to a translated text;
    // the others use their tag name.
    const ShownTag* const shown = ShownTagOf(tag.HeldNumber());
    const DString name =
        shown ? DString().Dsprintf("{%c%d}", shown->name.letter, shown->name.n) : tag.TagName();
    return RegistraCampo(DString(kFieldPrefix.data()) << int(tag.HeldNumber()), name, MAG_None, -1, -1, 1);
}

void TFoto::Obten_Campos_Props(TCampos& fields) {
    for (const TEnumCampo field : {CAMPO_PhotoName, CAMPO_PhotoPosition, CAMPO_PhotoPicture})
        fields.Anyade(field);
    const auto add = [&](const TTifTag& tag) {
        // The same number can occur in more than one directory, but makes only one field.
        if (const TEnumCampo field = GetCampoDeExifTag(tag); fields.Busca(field) < 0) fields.Anyade(field);
    };
    for (const TTifTag& tag : exif.Tags()) add(tag);
    // Offered even if the photo has no comment, so that one can be entered.
    if (Registro.EsModoProto()) add(kComment);
}

bool TFoto::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo&) {
    value.texto = "";
    if (field == CAMPO_PhotoName) {
        value.texto = nombre.nom_fitx_ext();
    } else if (field == CAMPO_PhotoPosition) {
        if (Tiene_Coordenadas()) position.Coord_a_String(value.texto);
        // Points into the photo, not to a copy, so it is valid only as long as the photo lives.
        value.objeto = &position;
    } else if (field == CAMPO_PhotoPicture) {
        value.objeto = thumbnail.Picture();
    } else {
        const TTifTag* const tag = TagOf(field);
        if (tag) value.texto = TextOf(*tag);
        // False tells that this photo has no such tag. The comment is the exception: without a tag
        // it is an empty text that can be filled in.
        return tag || HeldNumberOf(field) == kComment.HeldNumber();
    }
    return true;
}

TElementoGPS* TFoto::Retorna_Val_Campo_Elemento(TEnumCampo field) {
    return field == CAMPO_PhotoPosition ? TCoordsManager::GetGlobalCoordsManager(position, this, true, true)
                                        : nullptr;
}

// A number may occur both for the picture and for its thumbnail. The thumbnail's tag is taken only
// if there is no other; among several others the last one wins.
const TTifTag* TFoto::TagOf(TEnumCampo field) const {
    const int held = HeldNumberOf(field);
    const TTifTag* found = nullptr;
    for (const TTifTag& tag : exif.Tags())
        if (tag.HeldNumber() == held && (!found || tag.directory != EXIF_Thumbnail)) found = &tag;
    return found;
}

bool TFoto::Campo_Global_Visible(TEnumCampo field) const {
    const TTifTag* const tag = TagOf(field);
    // Fields that aren't tags, and tags that this photo lacks, count as visible. What follows
    // concerns only tags that exist and can't be edited.
    if (!tag || Registro.EsModoProto() || Campo_Global_Editable(field)) return true;
    DString text = tag->StrDescriptDatos();
    // A text of nothing but spaces counts as empty, and its field is hidden.
    text.Saca_Espacios_AntesDespues();
    return text.strlen() && ShownTagOf(tag->HeldNumber());
}

bool TFoto::Campo_Global_Editable(TEnumCampo field) const {
    return field == CAMPO_PhotoPosition || HeldNumberOf(field) == kComment.HeldNumber();
}

bool TFoto::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString&) {
    // Without an object a position falls through to the test below, which refuses it, as it is no
    // tag.
    if (field == CAMPO_PhotoPosition && value.objeto) {
        position = *static_cast<const TPuntoCoord*>(value.objeto);
        return TeModifique(), true;
    }
    if (HeldNumberOf(field) != kComment.HeldNumber()) return false;
    // An empty text removes the tag instead of storing an empty comment. Either way only `exif`
    // changes; the file follows when the photo is saved.
    if (value.texto.strlen())
        exif.SetTag(TTifTag::Comment(value.texto.View()));
    else
        exif.RemoveTag(EXIF_Photo, TAG_UserComment);
    TeModifique();
    return true;
}
