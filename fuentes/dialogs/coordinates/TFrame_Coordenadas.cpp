/*
 * Shows a position in a chosen coordinate system and datum, as two axes or one text with zone and
 * altitude, and reads it back in the caller's datum. ReActiva keeps the given point in point_,
 * converts a copy to shownDatum_ and passes it to the Show method for the system. LeeE goes the
 * other way through ReadAxes, ToPoint and ReadAltitude, and falls back on point_ when the position
 * wasn't touched. A new system, datum or degree format goes through ShowAgain, which reads the
 * fields under the old settings before ReActiva fills them under the new ones. Activa comes first,
 * as it sets datum_ and the modes.
 */
#include "dialogs/coordinates/TFrame_Coordenadas.h"

#include "base/DecimalMark.h"
#include "dialogs/coordinates/TFrame_Coordenada_Angular.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "settings/TConfig.h"
#include "vcl/controls/Buttons.h"
#include "vcl/lists/Lists.h"

namespace {

using Axis = TFrame_Coordenada_Angular;
// These must match the order in which FillChoices adds the N and S items.
constexpr int kNorth = 0, kSouth = 1;  // items of the zone's hemisphere
// A full zone is two digits and a band letter, such as "30T".
constexpr int kZoneLength = 3, kZoneCount = 60;
// Heights at or below this are shown without unit conversion and with an empty text; kNoAltitude,
// -9999, is one of them.
constexpr double kLowestShown = -1000;  // metres

}  // namespace

void TFrame_Coordenadas::DeclareControls() {
    Find(ComboBoxSistema, "ComboBoxSistema");
    Find(ComboBoxGGMMSS, "ComboBoxGGMMSS");
    Find(ComboBoxDatums, "ComboBoxDatums");
    Find(ComboBoxNS_UTM, "ComboBoxNS_UTM");
    Find(LabelDatum, "LabelDatum");
    Find(StZona, "StZona");
    Find(LabelAltura, "LabelAltura");
    Find(LabelMetrosZ, "LabelMetrosZ");
    Find(EditZona, "EditZona");
    Find(EditAltura, "EditAltura");
    Find(ButtonAlts, "ButtonAlts");
    DeclareEventVCL(&TFrame_Coordenadas::EditZonaChange, "TFrame_Coordenadas::EditZonaChange");
    DeclareEventVCL(&TFrame_Coordenadas::ComboBoxNS_UTMChange, "TFrame_Coordenadas::ComboBoxNS_UTMChange");
    DeclareEventVCL(&TFrame_Coordenadas::ButtonAltsClick, "TFrame_Coordenadas::ButtonAltsClick");
    DeclareEventVCL(&TFrame_Coordenadas::ComboBoxSistemaChange, "TFrame_Coordenadas::ComboBoxSistemaChange");
    DeclareEventVCL(&TFrame_Coordenadas::ComboBoxGGMMSSChange, "TFrame_Coordenadas::ComboBoxGGMMSSChange");
    DeclareEventVCL(&TFrame_Coordenadas::ComboBoxDatumsChange, "TFrame_Coordenadas::ComboBoxDatumsChange");
    Embed(Frame_Coordenada_X_o_lat, "Frame_Coordenada_X_o_lat");
    Embed(Frame_Coordenada_Y_o_lon, "Frame_Coordenada_Y_o_lon");
    // The axis frames exist only once Embed has set their pointers, so the callbacks are attached
    // last.
    for (Axis* axis : {Frame_Coordenada_X_o_lat, Frame_Coordenada_Y_o_lon}) {
        axis->onChange = [this](Axis&) { Changed(); };
        axis->onPosition = [this](const TPuntoGrados& position) { TakePasted(position); };
    }
}

// ---- Showing

void TFrame_Coordenadas::Activa(const TPuntoCoordE& point, EProyeccion system, bool focusAltitude, int datum,
                                EModoFrameCoords mode, const TZona* zone, char northSouth, char eastWest) {
    // A negative datum takes two settings: Datum for the points that come and go, and DatumDisplay
    // for what is shown. With a given datum both are the same.
    datum_ = datum < 0 ? Config->Coordenadas.Datum : datum;
    compact_ = mode & COORDS_Compact;
    raw_ = mode & COORDS_Raw;
    defaultZone_ = zone ? *zone : TZona();
    northSouth_ = northSouth;
    eastWest_ = eastWest;
    ReActiva(point, system, datum < 0 ? Config->Coordenadas.DatumDisplay : datum_);
    // If the shown datum is the one the system prefers, it is credited to the system and datum_ is
    // remembered as the choice instead. With datum_ 2 and both the shown and the preferred datum
    // 5, chosenDatum_ becomes 2, and a later system without a preference is shown in 2. This needs
    // system_ as ReActiva resolved it, so it can't move up.
    chosenDatum_ =
        shownDatum_ == ListaProyecciones->Proyeccion_Tipo(system_)->preferredDatum ? datum_ : shownDatum_;
    if (!focusAltitude) return;
    EditAltura->SetFocus();
    EditAltura->SelectAll();
}

// Expects the point in datum_, not in shownDatum. The members are set before FillChoices and
// ShowControls, which read them. A system that the list doesn't know becomes PROY_LatLon, so the
// Show methods can use its projection without a null check.
void TFrame_Coordenadas::ReActiva(const TPuntoCoordE& point, EProyeccion system, int shownDatum) {
    point_ = point;
    system_ = system < 0 ? EProyeccion(Config->Coordenadas.Sistema.GetValor()) : system;
    if (!ListaProyecciones->Proyeccion_Tipo(system_)) system_ = PROY_LatLon;
    shownDatum_ = shownDatum;
    FillChoices();
    ShowControls();

    // Only the copy is converted; point_ stays as given, so that an untouched position doesn't
    // pick up rounding from a conversion there and back.
    TPuntoCoordE shown = point_;
    if (shown.Rellenado() && !raw_) shown.Convierte_Datum(datum_, shownDatum_);
    // Raw goes before the systems, because x and y are then shown as they are, whatever system_
    // says.
    if (raw_)
        ShowPlane(shown, shown.Rellenado(), "");
    else if (system_ == PROY_LatLon)
        ShowDegrees(shown);
    else if (system_ == PROY_UTM)
        ShowUtm(shown);
    else if (OneText())
        ShowText(shown);
    else
        ShowProjected(shown);
    // Taken after the Show method has written the zone, since Touched compares the field with this
    // text.
    shownZone_ = DString(EditZona->Text);
    Actu_Altura(point_.alt);
}

void TFrame_Coordenadas::SetProposed(bool proposed) {
    for (Axis* axis : {Frame_Coordenada_X_o_lat, Frame_Coordenada_Y_o_lon}) axis->SetProposed(proposed);
}

void TFrame_Coordenadas::FillChoices() {
    if (!compact_) Datums->Rellena_Combo(ComboBoxDatums, shownDatum_);

    systems_.clear();
    ComboBoxSistema->Items->Clear();
    ComboBoxSistema->Items->BeginUpdate();
    for (int i = 0; i < ListaProyecciones->Numero(); i++) {
        const EProyeccion code = ListaProyecciones->GetEProyeccion(i);
        // The current system is listed even when it isn't public, so that the search below finds
        // it. systems_ runs parallel to the items, and ComboBoxSistemaChange uses the item's index
        // in it.
        if (!ListaProyecciones->Proyeccion_Con_Sistema_Publico(i) && code != system_) continue;
        systems_.push_back(code);
        ComboBoxSistema->Items->Add(ListaProyecciones->NomProyeccion(i));
    }
    ComboBoxSistema->Items->EndUpdate();
    ComboBoxSistema->ItemIndex = static_cast<int>(std::ranges::find(systems_, system_) - systems_.begin());

    const TIdiomaSeccion& texts = PtrIdiomaDef->DudazUZI;
    // These texts don't depend on the point, so they are added once; the count of one list stands
    // for both. The order of the formats is that of ETipoVisualizacionGrados, as the index is
    // stored as the setting.
    if (!ComboBoxGGMMSS->Items->GetCount()) {
        for (const char* format : {"dd.dddddd%s", "dd%s mm.mmm'", "dd%s mm'ss.s\""})
            ComboBoxGGMMSS->Items->Add(DString().Dsprintf(format, texts[97]));  // "°"
        ComboBoxGGMMSS->Items->Add(PtrIdiomaDef->Opciones[346]);                // "Grads (Paris)"
        ComboBoxNS_UTM->Items->Add(DString("N (") << texts[130] << ")");        // "North"
        ComboBoxNS_UTM->Items->Add(DString("S (") << texts[131] << ")");        // "South"
    }
    const int format = Config->Coordenadas.Modo_Grados_Min_Seg;
    ComboBoxGGMMSS->ItemIndex = format >= DEG_Decimal && format <= DEG_Grads ? format : DEG_Decimal;
}

void TFrame_Coordenadas::ShowControls() {
    const TProyeccionVirtual* projection = ListaProyecciones->Proyeccion_Tipo(system_);
    // In raw mode OneText is false, so a system with zones shows its zone field there too.
    const bool zones = projection && projection->Usa_Str_Zonas() && !OneText();
    ComboBoxGGMMSS->Visible = system_ == PROY_LatLon;
    StZona->Visible = EditZona->Visible = zones;
    Frame_Coordenada_Y_o_lon->Visible = !OneText();
    ComboBoxNS_UTM->Visible = zones && projection->Usa_NS_Zona();
    LabelDatum->Visible = ComboBoxDatums->Visible = !compact_;
    LabelAltura->Visible = EditAltura->Visible = LabelMetrosZ->Visible = !compact_;
    ButtonAlts->Visible = !compact_ && ground_;
    LabelMetrosZ->Caption = Unidades.Nombre_Unidad_Mag(MAG_Altitude);
}

void TFrame_Coordenadas::ShowDegrees(const TPuntoCoordE& point) {
    TPuntoGrados degrees;
    const bool filled = point.Rellenado() && point.A_Grados(degrees, shownDatum_);
    // The first frame holds the latitude, which is y, and the second the longitude, x. ReadAxes
    // undoes this swap.
    Frame_Coordenada_X_o_lat->Activa(true, degrees.y, filled, PROY_LatLon);
    Frame_Coordenada_Y_o_lon->Activa(false, degrees.x, filled, PROY_LatLon);
    EditZona->ChangeValue("");
    // The proposed hemispheres are for an empty position; on a filled one they could turn its sign
    // round.
    if (filled) return;
    Frame_Coordenada_X_o_lat->SetHemisphere(northSouth_);
    Frame_Coordenada_Y_o_lon->SetHemisphere(eastWest_);
}

void TFrame_Coordenadas::ShowUtm(const TPuntoCoordE& point) {
    TPuntoUTM utm;
    const bool filled =
        point.Rellenado() && point.A_UTM(utm, shownDatum_) && utm.x > 1 && utm.zona.numero > 0;
    // Without a usable zone of its own, the point gets the caller's proposed one, so the zone can
    // be filled in while x and y are empty.
    const TZona zone = utm.zona.numero > 0 ? utm.zona : defaultZone_;
    ShowPlane(utm, filled, zone.numero > 0 && zone.Ok() ? zone.Str() : DString());
}

void TFrame_Coordenadas::ShowProjected(const TPuntoCoordE& point) {
    const TProyeccionVirtual& projection = *ListaProyecciones->Proyeccion_Tipo(system_);
    vector3D projected;
    TPuntoProyZona inZone{};
    const bool filled = point.Rellenado() && projection.Coords_a_Proyeccion(point, projected, shownDatum_) &&
                        projection.Proyeccion_a_ProyZona(projected, inZone);
    ShowPlane({inZone.x, inZone.y}, filled, projection.Usa_Str_Zonas() ? inZone.zona : DString());
}

void TFrame_Coordenadas::ShowText(const TPuntoCoordE& point) {
    DString text;
    if (point.Rellenado()) point.coord(shownDatum_).Coord_a_String(system_, text, false, shownDatum_);
    // The whole reference goes in the first frame; ShowControls has hidden the second.
    Frame_Coordenada_X_o_lat->ActivaTexto(text, ListaProyecciones->Proyeccion_Tipo(system_)->Nombre_Trad());
    EditZona->ChangeValue("");
}

void TFrame_Coordenadas::ShowPlane(const vector2D& xy, bool filled, const DString& zone) {
    // PROY_UTM here just makes the frames show metres; the real system may be another. In contrast
    // to degrees, x comes first.
    Frame_Coordenada_X_o_lat->Activa(false, xy.x, filled, PROY_UTM);
    Frame_Coordenada_Y_o_lon->Activa(true, xy.y, filled, PROY_UTM);
    EditZona->ChangeValue(zone);
    // Cleared first, because ChooseHemisphereOfZone leaves the list alone unless the zone has
    // three characters, and the previous point's hemisphere would stay.
    ComboBoxNS_UTM->ItemIndex = -1;
    ChooseHemisphereOfZone();
}

void TFrame_Coordenadas::Actu_Altura(double metres) {
    // ReadAltitude returns this value while the field is untouched, so showing a height in the
    // user's unit doesn't round it.
    exactAltitude_ = static_cast<float>(metres);
    altitude_.mostThousands = kThousandsOfHeight;
    if (metres > kLowestShown)
        altitude_.Show(EditAltura, Unidades.Convierte_a_Usuario(metres, MAG_Altitude));
    else
        altitude_.Show(EditAltura, metres, DString());
}

void TFrame_Coordenadas::Calcula_Alturas_Con(GroundAltitude ground) {
    ground_ = std::move(ground);
    ButtonAlts->Visible = !compact_ && ground_;
}

void TFrame_Coordenadas::FocusPosition() { Frame_Coordenada_X_o_lat->SetFocusEd(); }

// ---- Reading

bool TFrame_Coordenadas::Touched() const {
    // The altitude isn't counted, as ReadAltitude tracks it by itself. The zone is compared as
    // text, so one that is typed back as it was counts as untouched.
    return Frame_Coordenada_X_o_lat->Touched() || Frame_Coordenada_Y_o_lon->Touched() ||
           DString(EditZona->Text) != shownZone_;
}

bool TFrame_Coordenadas::LeeE(TPuntoCoordE& point, bool messages, vector2D* typed) {
    vector2D xy;
    if (!ReadAxes(xy, messages)) return false;
    // Handed out before the position is checked, so the caller gets x and y even when ToPoint
    // fails.
    if (typed) *typed = xy;

    TPuntoCoordE read = point_;
    // Raw fields are always converted, since point_ then holds plain x and y and not a position in
    // datum_.
    if (raw_ || Touched()) {
        if (!ToPoint(xy, read, messages)) return false;
        read.Convierte_Datum(shownDatum_, datum_);
    }
    // Read after ToPoint, which may replace the whole point, altitude included. The caller's point
    // is assigned only when everything has succeeded.
    if (!ReadAltitude(read.alt, messages)) return false;
    if (messages && !compact_) Datums->Lee_Combo(ComboBoxDatums);
    point = read;
    return true;
}

bool TFrame_Coordenadas::Lee(TPuntoCoord& point, bool messages) {
    TPuntoCoordE typed;
    if (!LeeE(typed, messages)) return false;
    const TPuntoCoord position = typed.coord(datum_);
    point.lon = position.lon;
    point.lat = position.lat;
    point.alt = typed.alt;
    return true;
}

bool TFrame_Coordenadas::ReadAltitude(float& metres, bool messages) const {
    const std::optional<double> typed = altitude_.Value();
    // Without messages the && skips Refuse and gives false.
    if (!typed) return messages && forms::Refuse(*EditAltura);
    // An untouched field gives the exact height, an emptied one kNoAltitude, and a typed one is
    // converted from the user's unit to metres.
    metres = !altitude_.Touched() ? exactAltitude_
             : altitude_.Empty()  ? kNoAltitude
                                  : static_cast<float>(Unidades.Convierte_a_Metrico(*typed, MAG_Altitude));
    return true;
}

bool TFrame_Coordenadas::OneText() const {
    const TProyeccionVirtual* projection = ListaProyecciones->Proyeccion_Tipo(system_);
    return !raw_ && projection && projection->Usa_Coords_Str();
}

bool TFrame_Coordenadas::ReadText(TPuntoProyZona& place, bool messages) {
    DString text;
    if (!Frame_Coordenada_X_o_lat->Lee(text, messages)) return false;
    if (ListaProyecciones->Proyeccion_Tipo(system_)->Str_a_Proy(text, place)) return true;
    if (!messages) return false;
    Axis::MsgError(Axis::BadValue, PtrIdiomaDef->DudazUZI[20903]);  // "no such place"
    return forms::Refuse(*Frame_Coordenada_X_o_lat->EditGr2);
}

bool TFrame_Coordenadas::ReadAxes(vector2D& xy, bool messages) {
    if (OneText()) {
        TPuntoProyZona place{};
        if (!ReadText(place, messages)) return false;
        xy = place.vec2D();
        return true;
    }
    // xy.x is the longitude or easting whichever frame comes first: 40 N, 3 W gives x = -3, y =
    // 40. The && below stops at the first frame that can't be read, so the user is told of one
    // error at a time.
    const bool latitudeFirst = system_ == PROY_LatLon && !raw_;
    return Frame_Coordenada_X_o_lat->Lee(latitudeFirst ? xy.y : xy.x, messages) &&
           Frame_Coordenada_Y_o_lon->Lee(latitudeFirst ? xy.x : xy.y, messages);
}

// In the shown datum.
bool TFrame_Coordenadas::ToPoint(const vector2D& xy, TPuntoCoordE& point, bool messages) {
    if (system_ == PROY_UTM) return ToUtmPoint(xy, point, messages);
    bool found = false;
    if (system_ == PROY_LatLon) {
        // The longitude is brought into -180 to 180: 190 becomes -170. A latitude beyond 90 isn't
        // wrapped but fails, with the point already overwritten, so callers should pass a copy, as
        // LeeE does.
        point = TPuntoGrados(std::remainder(xy.x, 360.0), xy.y);
        found = std::abs(xy.y) <= 90;
    } else {
        TPuntoProyZona inZone{};
        if (OneText()) {
            // xy has lost the zone of the place, so the text is parsed again, silently, as
            // ReadAxes has already accepted it.
            ReadText(inZone, false);
        } else {
            inZone.x = xy.x;
            inZone.y = xy.y;
            inZone.zona = DString(EditZona->Text);
            // With nothing chosen, north is assumed.
            inZone.norte = ComboBoxNS_UTM->ItemIndex != kSouth;
            // A whole reference, "NN 383 457", of which only the letters would count.
            if (EditZona->Visible && std::ranges::any_of(inZone.zona.View(), Disdigit)) {
                if (messages) Axis::MsgError(Axis::BadZone);
                return messages && forms::Refuse(*EditZona);
            }
        }
        found = ListaProyecciones->Proyeccion_Tipo(system_)->ProyZona_a_Coords(inZone, point, shownDatum_) &&
                point.coord(shownDatum_).Rellenado();
    }
    if (!found && messages) Axis::MsgError(Axis::BadValue, PtrIdiomaDef->DudazUZI[20903]);  // "no such place"
    return found;
}

bool TFrame_Coordenadas::ToUtmPoint(const vector2D& xy, TPuntoCoordE& point, bool messages) {
    DString zone = EditZona->Text;
    zone.Saca_Espacios_AntesDespues();
    // Pads a one-digit zone: "5" becomes "05" and "5T" becomes "05T", while "30" stays.
    if (zone.strlen() == 1 || (zone.strlen() == 2 && !zone.is_numeric())) zone.Inserta("0", 0);
    // Two digits get a letter of the chosen hemisphere: "30" with S becomes "30E". With nothing
    // chosen the zone stays too short and is refused below.
    if (zone.strlen() == 2 && ComboBoxNS_UTM->ItemIndex >= 0)
        zone << (ComboBoxNS_UTM->ItemIndex == kNorth ? "T" : "E");
    if (zone.strlen() != kZoneLength || zone.atoi() < 1 || zone.atoi() > kZoneCount) {
        if (messages) Axis::MsgError(Axis::BadZone);
        return messages && forms::Refuse(*EditZona);
    }
    TPuntoUTM utm;
    DString error;
    // This call checks the values and supplies the zone. The point is then built from the numbers
    // themselves, not from their texts.
    if (!utm.Lee_X_Y(DString() << xy.x, DString() << xy.y, zone, error)) {
        if (messages) Axis::MsgError(Axis::BadValue, error);
        return false;
    }
    point = TPuntoUTM(xy.x, xy.y, utm.zona);
    return true;
}

// ---- What the user changes

void TFrame_Coordenadas::Changed() {
    if (onChange) onChange(*this);
}

// A point that can't be read is shown empty.
void TFrame_Coordenadas::ShowAgain(EProyeccion system, int shownDatum) {
    TPuntoCoordE point;
    // When the position can't be read, the altitude is still tried by itself, so a typed height
    // survives the change.
    if (raw_ || !LeeE(point, false)) ReadAltitude(point.alt, false);
    // Must precede ReActiva, which would otherwise show plain x and y again.
    raw_ = false;
    ReActiva(point, system, shownDatum);
}

void TFrame_Coordenadas::TakePasted(const TPuntoGrados& position) {
    TPuntoCoordE point(position);
    // A pasted position is taken to be in the shown datum. As it becomes point_, LeeE returns it
    // unrounded until a field is touched.
    point.Convierte_Datum(shownDatum_, datum_);
    ReadAltitude(point.alt, false);
    raw_ = false;
    SetProposed(false);
    ReActiva(point, system_, shownDatum_);
}

void TFrame_Coordenadas::ComboBoxSistemaChange(TvclObject*) {
    if (ComboBoxSistema->ItemIndex < 0) return;
    const EProyeccion system = systems_[ComboBoxSistema->ItemIndex];
    if (system == system_) return;
    // Where no datum is to be seen, all is typed in the caller's.
    const int preferred = compact_ ? -1 : ListaProyecciones->Proyeccion_Tipo(system)->preferredDatum;
    // chosenDatum_ isn't changed here, so a system's preferred datum is dropped again on moving to
    // a system without one.
    ShowAgain(system, preferred >= 0 ? preferred : chosenDatum_);
    Changed();
}

void TFrame_Coordenadas::ComboBoxGGMMSSChange(TvclObject*) {
    // Stored before ShowAgain, because FillChoices sets the list's item from this setting.
    Config->Coordenadas.Modo_Grados_Min_Seg = int(ComboBoxGGMMSS->ItemIndex);
    ShowAgain(system_, shownDatum_);
}

void TFrame_Coordenadas::ComboBoxDatumsChange(TvclObject*) {
    const int datum = Datums->Lee_Combo(ComboBoxDatums, false);
    // ShowAgain reads under the old shownDatum_, so the position is converted to the new datum and
    // not reinterpreted. The choice is kept for later changes of system.
    if (datum >= 0) ShowAgain(system_, chosenDatum_ = datum);
}

void TFrame_Coordenadas::ChooseHemisphereOfZone() {
    DString zone = EditZona->Text;
    zone.A_Mayusculas();
    if (zone.strlen() == kZoneLength) ComboBoxNS_UTM->ItemIndex = TZona(zone).Es_Sur() ? kSouth : kNorth;
}

void TFrame_Coordenadas::EditZonaChange(TvclObject*) {
    ChooseHemisphereOfZone();
    Changed();
}

void TFrame_Coordenadas::ComboBoxNS_UTMChange(TvclObject*) {
    const DString text = EditZona->Text;
    if (text.strlen() < 2) return;
    TZona zone(text);
    double northing = 0;
    if (Frame_Coordenada_Y_o_lon->Lee(northing, false)) {
        // The band letter depends on the northing as well as the hemisphere, so it is worked out
        // anew when y can be read.
        zone.Set_Letra_UTMs(northing, ComboBoxNS_UTM->ItemIndex == kNorth);
        EditZona->ChangeValue(zone.Str());
    } else {
        // ToUtmPoint adds a letter for the chosen hemisphere later: "30T" with S is cut to "30"
        // and read as "30E".
        EditZona->ChangeValue(text.SubString(0, 2));  // its band would overrule the choice
    }
    Changed();
}

void TFrame_Coordenadas::ButtonAltsClick(TvclObject*) {
    TPuntoCoord point;
    if (!ground_ || !Lee(point, true)) return;
    // The function gets the point in datum -1, whichever datum the caller or the fields use. Its
    // result goes through Actu_Altura and so becomes the exact altitude; kNoAltitude leaves the
    // field empty.
    point.Convierte_Datum(datum_, -1);
    Actu_Altura(ground_(point));
}
