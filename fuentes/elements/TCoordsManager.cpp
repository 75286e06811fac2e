/*
 * Turns a stored position into the values of a property panel, and what is typed there back into
 * the position. Reading goes from the position through a copy on the shown datum to projected
 * metres, worked out anew whenever a field needs them; an edit runs the same way backwards and
 * then tells the owner. Projection, datum and format of degrees belong to the view, so changing
 * them leaves the position alone. The position is held by a pointer into its owner, so methods ask
 * Point() before using it, which drops the pointer when the owner has gone or moved.
 */
#include "elements/TCoordsManager.h"

#include <algorithm>
#include <cmath>

#include "drawing/IDC.h"
#include "drawing/text/TPDAUIEngineFont.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/math/Rounding.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TListaProyecciones.h"
#include "settings/TConfig.h"

// Listing the address field and reading it use the same distance, so that a field offered for its
// address finds it again.
static constexpr float kAddressMetres = 100;

TCoordsManager::TCoordsManager() {
    source_.Create("Tahoma", 18, 1, false);
    narrow_.Create("Tahoma", kPanelFontSize, 1, false);
}

TCoordsManager* TCoordsManager::GetGlobalCoordsManager(TPuntoCoord& point, TElementoGPS* parent,
                                                       bool editable, bool withAltitude) {
    static RefElemento common;
    RefElemento& asked = StandIns::Asked(common);
    auto* shown = dynamic_cast<TCoordsManager*>(static_cast<TElementoGPS*>(asked));
    // The cast gives null for an empty reference as well as for an element of another kind; both
    // get a new manager.
    if (!shown) asked = shown = new TCoordsManager;
    // Owners are compared by number, not by address. Clearing point_ for another owner makes
    // SetCoords start afresh even if the new position lies at the address of the old one.
    const ElementNumber owner = NumberOfElement(parent);
    if (owner != shown->owner_) shown->point_ = nullptr;
    shown->owner_ = owner;
    shown->padre = parent;
    // Comes after owner_ and padre are set: SetCoords reaches GetPadre, which would drop the
    // position if padre were still that of the previous owner.
    shown->SetCoords(point, editable, withAltitude);
    return shown;
}

void TCoordsManager::SetCoords(TPuntoCoord& point, bool editable, bool withAltitude) {
    const auto& coords = Config->Coordenadas;
    editable_ = editable;
    withAltitude_ = withAltitude;
    // The same position under the same datum setting keeps the projection, datum and typed texts
    // of this view; only the copy is refreshed, since the position may have changed meanwhile.
    if (point_ == &point && settingDatum_ == coords.DatumDisplay) return Calcula_CoordD();
    point_ = &point;
    // Cleared so that an x typed for this position isn't joined with the y of the last one. zone_
    // is kept, as RecalculaZona falls back on it for an empty position.
    projected_ = {};
    projectedOk_ = false;
    projection_.Set_Proyeccion(EProyeccion(coords.Sistema.GetValor()));
    settingDatum_ = coords.DatumDisplay;
    // Needs the projection set above. If the setting is just what the projection prefers,
    // Coordenadas.Datum becomes the choice to return to when a projection without a preference is
    // picked.
    datum_display_ = settingDatum_ == projection_.Datum_Preferido() ? coords.Datum : coords.DatumDisplay;
    degreesMode_ = coords.Modo_Grados_Min_Seg;
    nombre = PtrIdiomaDef->DudazUZI[21];  // "Coordinates"
    x_ = y_ = "";
    RecalculaZona();
    Actu_Datum_Por_Proy();
}

// The owner may be gone, or have moved with the position in it.
TElementoGPS* TCoordsManager::GetPadre() {
    // Finds the owner again by its number. Another address than the one remembered means that
    // point_ no longer leads into it; with owner_ 0 there is nothing to compare and point_ stays.
    TElementoGPS* e = NumberedElement(owner_);
    if (owner_ && e != padre) point_ = nullptr;
    return padre = e;
}

TPuntoCoord* TCoordsManager::Point() {
    GetPadre();
    return point_;
}

// ---- Between the position, its copy on the datum shown, and projected coordinates

void TCoordsManager::Calcula_CoordD() {
    // In these two conversions -1 stands for the datum of the stored position and datum_ for the
    // one shown.
    const TPuntoCoord* p = Point();
    if (!p) return;
    datumPoint_ = *p;
    datumPoint_.Convierte_Datum(-1, datum_);
}

// Writes the whole copy back, altitude included, so an edit has to change datumPoint_ first. The
// copy itself stays on datum_, as the conversion is done in the stored position.
void TCoordsManager::AntiCalcula_CoordD() {
    TPuntoCoord* p = Point();
    if (!p) return;
    *p = datumPoint_;
    p->Convierte_Datum(datum_, -1);
}

// An empty position isn't projected: projected_ then keeps the numbers typed so far, and zone_ the
// last zone that was known.
void TCoordsManager::Calc_puntproy() {
    projectedOk_ = datumPoint_.Rellenado() && projection_.Coords_a_ProyZona(datumPoint_, projected_, datum_);
    if (projectedOk_) zone_ = projected_.zona;
}

// When the numbers make no position the stored one isn't touched, and x_ and y_ go on showing what
// was typed.
bool TCoordsManager::Lee_puntproy() {
    if (!projection_.ProyZona_a_Coords(projected_, datumPoint_, datum_)) return false;
    AntiCalcula_CoordD();
    return true;
}

// A filled position chooses its own zone. An empty one takes the last zone used, so that metres
// typed into it have a zone to be read in.
void TCoordsManager::RecalculaZona() {
    const TPuntoCoord* p = Point();
    if (p && p->Rellenado())
        projection_.SetZonaOptima(*p);
    else if (zone_.strlen())
        projection_.Set_Zona_UTM(TZona(zone_));
}

// A negative preference means none. datum_display_ isn't overwritten: with 3 chosen, a projection
// that prefers 5 shows 5, and the next one without a preference shows 3 again.
void TCoordsManager::Actu_Datum_Por_Proy() {
    const int preferred = projection_.Datum_Preferido();
    datum_ = preferred >= 0 ? preferred : datum_display_;
    Calcula_CoordD();
}

// ---- Texts

DString TCoordsManager::StrTipoGrados(int mode) {
    enum { Degrees, Minutes, Seconds };
    const char* degree = PtrIdiomaDef->DudazUZI[97];  // "°"
    switch (mode) {
        case Degrees:
            return "dd.dddddd";
        case Minutes:
            return DString("dd") << degree << " mm.mmm'";
        case Seconds:
            return DString("dd") << degree << " mm'ss.s";
        // Mode 3, and whatever else might come; Modifica_Campo_Global2 keeps the mode between 0
        // and 3.
        default:
            return PtrIdiomaDef->Opciones[346];  // "Grads (Paris)"
    }
}

DString TCoordsManager::StrNorteSur(int north) {
    return north ? DString("N (") << PtrIdiomaDef->DudazUZI[130] << ")"   // "North"
                 : DString("S (") << PtrIdiomaDef->DudazUZI[131] << ")";  // "South"
}

// ---- Fields

void TCoordsManager::Obten_Campos_Props(TCampos& fields) {
    // The projection decides how the place is written: latitude and longitude, one text, or X and
    // Y if it is neither of these. Without a position or a definition no field is added.
    const TPuntoCoord* p = Point();
    const TProyeccionVirtual* def = projection_.Definition();
    if (!p || !def) return;
    const bool degrees = projection_.Get_Proyeccion() == PROY_LatLon, oneText = def->Usa_Coords_Str();
    // Only tells whether there is an address; its text is searched again when the field is read.
    // Direccion is tested before the call because calling an empty std::function throws.
    DString address;
    const struct {
        int field;
        bool has;
    } all[] = {
        {CAMPO_CoordLatitude, degrees},
        {CAMPO_CoordLongitude, degrees},
        {CAMPO_CoordText, oneText},
        {CAMPO_CoordX, !degrees && !oneText},
        {CAMPO_CoordY, !degrees && !oneText},
        {CAMPO_CoordProjection, true},
        {CAMPO_CoordDatum, true},
        {CAMPO_CoordFormatOfDegrees, degrees},
        {CAMPO_CoordZone, def->Usa_Str_Zonas() && !oneText},
        {CAMPO_CoordNorthernHemisphere, def->Usa_NS_Zona() && !oneText},
        {CAMPO_CoordAltitude, withAltitude_},
        {CAMPO_CoordAddress, Direccion && Direccion(*p, kAddressMetres, address) && address.strlen()},
    };
    for (const auto& c : all)
        if (c.has) fields.Anyade(TEnumCampo(c.field));
}

// Without projected coordinates only the typed text is given, and val.valor stays as the caller
// had it.
void TCoordsManager::SetMetres(TValCampo& val, double metres, const DString& written) const {
    if (!projectedOk_) {
        val.texto = written;
        return;
    }
    val.valor = metres;
    // The limits matter because printf takes a negative precision as if none were given and writes
    // six decimals. With precision 2, 431234.567 becomes "431234.57".
    val.texto.Dsprintf("%.*f", std::clamp(Config->Coordenadas.Precision_Display.GetValor(), 0, 10), metres);
}

bool TCoordsManager::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& val, TParamsRetValCampo& p) {
    if (!Point()) return false;
    switch (int(field)) {
        case CAMPO_CoordX:
        case CAMPO_CoordY:
            // The position or the projection may have changed since the last reading, so the
            // metres are computed each time.
            Calc_puntproy();
            if (field == CAMPO_CoordX)
                SetMetres(val, projected_.x, x_);
            else
                SetMetres(val, projected_.y, y_);
            return true;
        case CAMPO_CoordProjection:
            val.valor = projection_.Get_Proyeccion();
            val.texto = projection_.Nombre_Trad();
            return true;
        case CAMPO_CoordDatum:
            val.valor = datum_;
            Datums->Obten_Str(val.texto, datum_);
            return true;
        case CAMPO_CoordZone:
            Calc_puntproy();
            // zone_ may still hold an earlier zone when the projection fails, so it is shown only
            // for a position that was projected.
            val.texto = projectedOk_ ? zone_ : DString();
            return true;
        case CAMPO_CoordNorthernHemisphere:
            Calc_puntproy();
            val.valor = projected_.norte;
            val.texto = StrNorteSur(projected_.norte);
            return true;
        case CAMPO_CoordLatitude:
        case CAMPO_CoordLongitude: {
            // Longitude is x and latitude is y. An empty or impossible position is shown as 0, 0.
            TPuntoGrados g(datumPoint_.Lon(), datumPoint_.Lat());
            if (!datumPoint_.Rellenado() || !g.Verifica_NoAberrante()) g = TPuntoGrados(0, 0);
            if (field == CAMPO_CoordLatitude)
                val.valor = g.y, g.A_Str_Y(val.texto, degreesMode_);
            else
                val.valor = g.x, g.A_Str_X(val.texto, degreesMode_);
            return true;
        }
        case CAMPO_CoordAltitude:
            val.valor = point_->alt;
            // At -999 or below only the number is returned and no text is prepared.
            if (constexpr double kNone = -999; val.valor > kNone) Prepara_String_Campo(field, val, p);
            return true;
        case CAMPO_CoordAddress:
            return Direccion && Direccion(*point_, kAddressMetres, val.texto);
        case CAMPO_CoordFormatOfDegrees:
            val.valor = degreesMode_;
            val.texto = StrTipoGrados(degreesMode_);
            return true;
        case CAMPO_CoordText:
            Calc_puntproy();
            val.valor = 0;
            // Falls back on the last text accepted, which Modifica_Campo_Global2 keeps in x_.
            if (!projectedOk_ || !projection_.Proy_a_Str(projected_, val.texto)) val.texto = x_;
            return true;
        default:
            return false;
    }
}

// "42 30.5": minutes follow whole degrees, while "42.5 1.5" is a whole position.
static bool IsPlainAngle(const DString& text) {
    // Neither the skipped spaces nor %n count in the result, so 2 means both numbers were read.
    // "42 30.5" ends at 7, the end of the text, and passes; "42.5 1.5" stops at the point with 1;
    // "42 30 15" leaves "15" over and fails.
    int degrees, end = 0;
    double minutes;
    return sscanf(text, "%d%*[ ]%lf %n", &degrees, &minutes, &end) == 2 && !text[end] && minutes >= 0 &&
           minutes < 60;
}

// A text may tell the whole position.
bool TCoordsManager::ChangeDegrees(bool latitude, const TValCampo& val, DString& error) {
    // Plain degrees and minutes get a letter, so "42 30.5" in the latitude field becomes "42
    // 30.5N" and isn't taken for two coordinates. Then a whole position is tried, and after that a
    // single angle.
    DString text = val.texto;
    if (IsPlainAngle(text)) text << (latitude ? "N" : "E");
    if (TPuntoGrados whole; whole.LeeEx(text, error)) {
        datumPoint_.SetDegrees(whole.x, whole.y);
        AntiCalcula_CoordD();
        return true;
    }
    // The number counts when there is no text; otherwise Lee_Coord replaces it and may tell that
    // the text belongs to the other axis.
    double degrees = val.valor;
    bool isLatitude = latitude;
    if (text.strlen() && !TPuntoGrados::Lee_Coord(text, isLatitude, degrees, error)) return false;
    // Refuses an angle of the other axis, such as a longitude typed as latitude. The comparison is
    // negated so that NaN, for which it is false, is refused too.
    if (isLatitude != latitude || !(std::abs(degrees) <= (latitude ? 90 : 180))) {
        error = PtrIdiomaDef->DudazUZI[370];  // "Latitudes lie between 90° north and..."
        return false;
    }
    (latitude ? datumPoint_.lat : datumPoint_.lon) = TruncInt(degrees * 5965232.355555556);
    // A longitude typed into an empty position gets latitude 0, so that it isn't left beside an
    // unset one.
    if (!latitude && !datumPoint_.Rellenado()) datumPoint_.lat = 0;
    AntiCalcula_CoordD();
    return true;
}

bool TCoordsManager::Modifica_Campo_Global2(TEnumCampo field, TValCampo& val, DString& error) {
    if (!Point()) return false;
    // Kept to find out at the end whether the edit changed the position, since a typed text may
    // give the same place again.
    const TPuntoCoord before = *point_;
    switch (int(field)) {
        case CAMPO_CoordX:
        case CAMPO_CoordY:
            (field == CAMPO_CoordX ? projected_.x : projected_.y) = val.valor;
            (field == CAMPO_CoordX ? x_ : y_) = val.texto.strlen() ? val.texto : DString() << val.valor;
            // The result isn't looked at: a first X without its Y may make no position yet, and
            // the text just stored is shown until it does.
            Lee_puntproy();
            break;
        case CAMPO_CoordProjection:
            projection_.Set_Proyeccion(EProyeccion(TruncInt(val.valor)));
            // Zone and datum depend on the projection, so both follow it, and the copy is
            // converted again from the stored position.
            RecalculaZona();
            Actu_Datum_Por_Proy();
            break;
        case CAMPO_CoordDatum:
            if (!Datums->Existe(TruncInt(val.valor)) || val.valor < 0) return false;
            // Sets both, so the user's choice also wins over the datum the projection prefers,
            // until another projection is picked.
            datum_display_ = datum_ = TruncInt(val.valor);
            Calcula_CoordD();
            break;
        case CAMPO_CoordZone:
            // The small addition saves a whole number that lies just below itself: 30.999999
            // becomes 31.000009 and gives zone 31, not 30.
            zone_ = val.texto.strlen() ? val.texto : DString().itoa(TruncInt(val.valor + 0.00001));
            projected_.zona = zone_;
            // The zone is held in zone_, projected_ and projection_, which have to agree. The
            // metres stay the same, so in another zone they mean another place and the position
            // moves.
            projection_.Set_Zona_UTM(TZona(zone_));
            Lee_puntproy();
            break;
        case CAMPO_CoordNorthernHemisphere: {
            TZona zone(zone_);
            // The hemisphere is part of the zone's text as well as a flag of the projected point;
            // both are changed before the metres are read again.
            zone.Set_Letra_NS(val.valor != 0 ? 'N' : 'S');
            projected_.norte = val.valor != 0;
            projected_.zona = zone_ = zone.Str();
            projection_.Set_Zona_UTM(zone);
            Lee_puntproy();
            break;
        }
        case CAMPO_CoordLatitude:
        case CAMPO_CoordLongitude:
            if (!ChangeDegrees(field == CAMPO_CoordLatitude, val, error)) return false;
            break;
        case CAMPO_CoordAltitude:
            datumPoint_.alt = float(val.valor);
            AntiCalcula_CoordD();
            break;
        case CAMPO_CoordFormatOfDegrees:
            degreesMode_ = std::clamp(TruncInt(val.valor), 0, 3);
            // Unlike the projection and the datum, the format is also written to the settings, so
            // later views start with it.
            Config->Coordenadas.Modo_Grados_Min_Seg = degreesMode_;
            break;
        case CAMPO_CoordText:
            if (!projection_.Str_a_Proy(val.texto, projected_)) break;
            x_ = val.texto;
            Lee_puntproy();
            break;
        default:
            return false;
    }
    // The altitude has its own comparison: a change of altitude alone only marks the owner,
    // whereas HasMoved could put the ground's altitude over the one typed.
    const bool moved = !(before == *point_), changed = moved || before.alt != point_->alt;
    if (TElementoGPS* e = changed ? GetPadre() : nullptr) moved ? HasMoved(*e, *point_) : e->TeModifique();
    return true;
}

void TCoordsManager::HasMoved(TElementoGPS& owner, TPuntoCoord place) {
    // `place` is a copy, so the ground's altitude reaches the waypoint only through Desplaza_a. If
    // that refuses, or the owner doesn't follow the ground, the owner is still marked as modified,
    // because the caller has already written the position.
    const bool follows = owner.Tipo() == OBJ_Waypoint && Altura_Suelo;
    if (follows) place.alt = Altura_Suelo(place);
    if (!follows || !owner.Desplaza_a(place, -1, DESPL_Normal)) owner.TeModifique();
}

// Some only say how the position is shown.
int TCoordsManager::PuedeEmpilarPropUndo(TEnumCampo field) {
    enum { KeepsNothing = 0, KeepsTheParent = 3 };
    const bool shows =
        field == CAMPO_CoordProjection || field == CAMPO_CoordDatum || field == CAMPO_CoordFormatOfDegrees;
    return shows ? KeepsNothing : KeepsTheParent;
}

bool TCoordsManager::Campo_Global_Editable(TEnumCampo field) const {
    // The address is the result of a search, and Modifica_Campo_Global2 has no case for it.
    return editable_ && field != CAMPO_CoordAddress;
}

bool TCoordsManager::Get_Lista_Campo(IDCcoord*, TEnumCampo field, VectorP<TValCampo>& values) {
    switch (int(field)) {
        case CAMPO_CoordProjection:
            // The value is the EProyeccion number, not the index i, because Modifica_Campo_Global2
            // casts it straight back to EProyeccion.
            for (int i = 0; i < ListaProyecciones->Numero(); i++)
                if (ListaProyecciones->Proyeccion_Con_Sistema_Publico(i))
                    values.Anyade(new TValCampo(ListaProyecciones->GetEProyeccion(i),
                                                ListaProyecciones->NomProyeccion(i), nullptr));
            return true;
        case CAMPO_CoordDatum:
            Datums->Get_Lista(values);
            return true;
        case CAMPO_CoordNorthernHemisphere:
            for (const int north : {1, 0}) values.Anyade(new TValCampo(north, StrNorteSur(north), nullptr));
            return true;
        case CAMPO_CoordFormatOfDegrees:
            for (int i = 0; i < 4; i++) values.Anyade(new TValCampo(i, StrTipoGrados(i), nullptr));
            return true;
        default:
            return false;
    }
}

TEnumTipoMagnitudes TCoordsManager::Magnitud_Campo(TEnumCampo field) const {
    const TProyeccionVirtual* def = projection_.Definition();
    // Zones of kind 2 carry no magnitude, whatever the base class would answer for the field.
    if (field == CAMPO_CoordZone && def && def->Usa_Str_Zonas() == 2) return MAG_None;
    return TElementoGPS::Magnitud_Campo(field);
}

bool TCoordsManager::Incre_Extremos(TRectCoord& r) {
    if (!Point()) return false;
    r.Incrementa(*point_);
    return true;
}

// Doesn't call the base class, which would mark the owner: the change was made elsewhere and only
// the copy is out of date.
void TCoordsManager::TeModifique(TeModifiqueParam*) { Calcula_CoordD(); }

// ---- Painting

static bool IsPainted(int field) {
    return field == CAMPO_CoordX || field == CAMPO_CoordY || field == CAMPO_CoordLatitude ||
           field == CAMPO_CoordLongitude;
}

bool TCoordsManager::HayPintaPropiedad(TEnumCampo field) {
    return IsPainted(field) || TElementoGPS::HayPintaPropiedad(field);
}

// Numbers stand on the right. The last metres are blue, as on the edge of a map.
bool TCoordsManager::PintaPropiedad(IDC& idc, const TRectIG& r, TColorIG& background, TColorIG& ink,
                                    TEnumCampo field, TValCampo* val, bool withText) {
    if (!IsPainted(field)) return TElementoGPS::PintaPropiedad(idc, r, background, ink, field, val, withText);
    TValCampo own;
    if (!val) {
        // Callers may pass no value; it is then read here, in the user's units and without the
        // unit's name.
        Retorna_Val_Campo_Global1(field, own, false, false);
        val = &own;
    }
    constexpr int kWidth = 130;
    constexpr TColorIG kBlueOnDark(180, 215, 255);
    TRectIG cell = r;
    cell.right = std::min(r.right, r.left + kWidth);
    const bool degrees = field == CAMPO_CoordLatitude || field == CAMPO_CoordLongitude;
    // Measures both coordinates of the pair with the current font, so that the two rows get the
    // same font and width.
    const auto longest = [&] {  // decides for both
        int width = 0;
        for (const TEnumCampo one :
             {degrees ? CAMPO_CoordLatitude : CAMPO_CoordX, degrees ? CAMPO_CoordLongitude : CAMPO_CoordY}) {
            TValCampo shown;
            Retorna_Val_Campo_Global1(one, shown, false, false);
            width = std::max(width, idc.GetTextExtent(shown.texto).cx);
        }
        return width;
    };
    idc.SetFont(source_);
    if (longest() > cell.Ancho()) {
        idc.SetFont(narrow_);
        // Measured again, now in the narrow font. With r from 10 to 300 the cell ends at 140; a
        // text 150 wide moves that to 160, and one 400 wide stops at 300.
        cell.right = std::clamp(r.left + longest(), cell.right, r.right);
    }
    DString right = val->texto;
    if (field == CAMPO_CoordX || field == CAMPO_CoordY) {
        const int dot = right.strchr('.');
        const int blue = Config->Coordenadas.Proyection_Blue_Nums;
        // Counts back from the decimal point, or from the end without one. With blue 3,
        // "431234.57" splits into "431" and "234.57"; "12" is shorter than that and turns wholly
        // blue.
        const int from = std::max(0, (dot < 0 ? right.strlen() : dot) - blue);
        const DString left = right.SubString(0, from);
        right = right.SubString(from);
        const bool onDark = ink.OppositeBW() == TColoresIG::Black;  // the row is selected, or it is night
        idc.SetTextColor(onDark ? kBlueOnDark : TColoresIG::LtBlue);
        const int width = idc.GetTextExtent(right).cx;
        idc.DrawTextA(right, cell, TextFormat::kRight);
        // The blue part is drawn first at the right edge; the rest then ends one pixel to the left
        // of it.
        cell.right -= width + 1;
        right = left;
    }
    idc.SetTextColor(ink);
    idc.DrawTextA(right, cell, TextFormat::kRight);
    return true;
}
