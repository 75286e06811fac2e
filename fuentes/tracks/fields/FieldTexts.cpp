/*
 * Turns what a track holds into the texts that its fields show, reads a typed time zone or moment
 * back, and helps to build and search lists of fields. TimeZoneText and ReadTimeZone are a pair
 * and both turn the sign, so they must change together. IsLeftOpen builds on IsGrowing. Nothing is
 * kept between calls: results come from the arguments, the settings and the translations.
 */
#include "tracks/fields/FieldTexts.h"

#include "drawing/TStandardIDCStyles.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"

DString WithoutMenuKey(const char* text) {
    DString plain = text;
    plain.Elimina_Umpersand();
    return plain;
}

DString YesNoText(bool yes) {
    return WithoutMenuKey(yes ? PtrIdiomaDef->Windows.Yes : PtrIdiomaDef->Windows.No);
}

DString DurationText(double seconds) {
    DString text;
    TDifTemps(seconds).A_str_Hora(text, true, true, true, false);
    return text;
}

DString DateText(const TTemps& t) {
    DString text;
    t.A_str_dd_mm_aaaa(text);
    return text;
}

DString MomentText(const TTemps& t, bool time_only) {
    DString text;
    if (time_only)
        t.A_str_Hora(text, true, true, true, false);
    else
        t.A_str_dd_mm_aaaa_hora(text);
    return text;
}

// East of Greenwich is ahead, as everywhere else; the track holds what is added to come to UTC.
DString TimeZoneText(const TVolGPS& track) {
    DString offset;
    // A track that holds -3600 is shown as one hour ahead.
    TDifTemps(-track.Hora_Local_Vol()).A_str_Hora(offset, true, true, false, false);
    if (track.hora_local_fijada) return offset;
    return DString(PtrIdiomaDef->Vuelos[29]) << offset;  // "As the computer: "
}

bool ReadTimeZone(const CDString& text, TDifTemps& offset) {
    const std::string_view words = text.View();
    // Without a space rfind gives npos, and npos + 1 is 0, so the whole text is read; with one,
    // just the word after the last space.
    if (!offset.Lee_Hora(std::string(words.substr(words.rfind(' ') + 1)).c_str())) return false;
    offset.segs = -offset.segs;
    return true;
}

TTempsUTC TypedMoment(const TVolGPS& track, const TTemps& typed) {
    TTempsUTC moment;
    track.hora_local_fijada ? Pasa_a_UTC(typed, moment, track.hora_local) : Pasa_a_UTC(typed, moment);
    return moment;
}

bool IsGrowing(const TVolGPS& track) {
    return track.en_vivo && (track.otra_parte || (track.datos_movil && Config->Estado_Ploteo != 0));
}

bool IsLeftOpen(const TVolGPS& track) {
    // IsGrowing is true and there is no other part, so datos_movil can't be null by the time it is
    // asked.
    return IsGrowing(track) && !track.otra_parte && !track.bits.autoguardar &&
           !track.datos_movil->IsVisible();
}

void DescribeLineStyle(TVolGPS& track, TValCampo& value) {
    track.GetValorStringCampo(CAMPO_TrackLineStyle, value);
    // Fills in a picture only where the track gave none.
    if (!value.dib) value.dib = StandardIDCStyles.GetDibLineStyleId(value.AsInteger(), -1);
}

void DescribeAttachments(TContenedor* files, TValCampo& value) {
    value.texto = files ? files->Descripcion() : DString();
    value.objeto = files;
}

bool IsOneOf(TEnumCampo field, std::initializer_list<TEnumCampo> fields) {
    return std::ranges::find(fields, field) != fields.end();
}

void AddFields(TCampos& list, std::initializer_list<TEnumCampo> fields, bool wanted) {
    if (!wanted) return;
    for (TEnumCampo field : fields) list.Anyade(field);
}

TCampos FieldList(const char* setting) {
    TCampos fields;
    fields << setting;
    return fields;
}
