/*
 * Presents a stretch of flight as a glide or as a climb, depending on the height gained between
 * its ends. Name, icon and symbol all ask Climbs(), so they agree with each other and follow the
 * setting. The figures are computed at each request, and the list text is put together from the
 * same field values that the properties show.
 */
#include "tracks/sections/TTransicion.h"

#include "canvas/IDCcoord.h"
#include "commands/Commands.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/fields/FieldTexts.h"

TTransicion::TTransicion(TVolGPS& owner, int from, int to) : TTramoTrack(&owner, SECTION_Glide) {
    SetRange(from, to);
}

// Only the net difference counts: with a minimum of 50, a stretch that gains 200 m and loses 180 m
// ends 20 m higher and is still a glide.
bool TTransicion::Climbs() const {
    return Figures().altitude_difference > Config->Tracks.Minimum_Altitude_Thermal;
}

void TTransicion::Nom__Elemento(DString& text) {
    text = Climbs() ? PtrIdiomaDef->Vuelos[187]   // "Climb"
                    : PtrIdiomaDef->Vuelos[184];  // "Glide"
}

TDibIG* TTransicion::GetIcon(int& index, TStringNomFitx& file) {
    index = Climbs() ? kIconClimb : kIconGlide, file = "";
    return nullptr;
}

bool TTransicion::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    const SectionFigures f = Figures();
    switch (field) {
        case CAMPO_TrackGlideRatio:
            // Speed over sink: 20 m/s with a vertical speed of -0.5 m/s gives 40. Level flight and
            // climbs give 0, which also avoids a division by almost nothing.
            value.valor = f.vertical_speed < -0.01 ? f.mean_speed / -f.vertical_speed : 0;
            break;
        case CAMPO_TrackGlideRatioInStraightLine:
            value.valor = f.glide_ratio;
            break;
        case CAMPO_SectionIcon:
            value.dib = CacheBMP->Carga_DIB_symbols_internal(Climbs() ? "climb.bmp" : "transition.bmp");
            [[fallthrough]];
        case CAMPO_SectionKind:
            return Nom__Elemento(value.texto), true;
        default:
            return TTramoTrack::Retorna_Val_Campo_Global2(field, value, p);
    }
    Prepara_String_Campo(field, value, p);
    // Must follow Prepara_String_Campo, since the dash takes the place of the text prepared for 0.
    if (value.valor == 0) value.texto = "-";  // a tow, for one, climbs
    return true;
}

bool TTransicion::Retorna_Descripcion_Listas(DString& text) {
    text = "";
    for (const TEnumCampo field :
         {CAMPO_TrackDuration, CAMPO_TrackDistance, CAMPO_TrackAltitudeFromStartToEnd}) {
        TValCampo value;
        Retorna_Val_Campo_Global1(field, value, false, true);
        text.AddCommaSical(", ");
        text << value.texto;
    }
    return true;
}

void TTransicion::Obten_Campos_Props(TCampos& fields) {
    AddFields(fields, {CAMPO_SectionKind, CAMPO_TrackVerticalSpeed, CAMPO_TrackGlideRatioInStraightLine,
                       CAMPO_TrackDuration, CAMPO_TrackDistance, CAMPO_TrackAverageSpeed,
                       CAMPO_TrackAltitudeFromStartToEnd, CAMPO_TrackHeading, CAMPO_SectionHighestClimbRate,
                       CAMPO_SectionHighestSinkRate});
}

int TTransicion::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    menu.Anyade_Comanda(CMD_ZoomToElement);
    menu.Anyade_Comanda(CMD_Properties);
    return true;
}

void TTransicion::Pinta(IDCcoord& dc) {
    if (dc.modo == 2) Dibuja_Triangulo(dc, TColoresIG::LtBlue, TColoresIG::Black, true);
}
