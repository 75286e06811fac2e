/*
 * Turns a span of a track's points, first to last, into figures, field texts, children and
 * drawings. Ends, times and style are looked up in the track by index, so Covers has to hold
 * before points are read. Figures works from the two ends at each call; Walk goes over the points
 * between and keeps its result until SetRange. A field request enters at
 * Retorna_Val_Campo_Global2, which sends style to StyleField and plain numbers to Number. Style
 * and attached files live in the data of the section's first point, reached through Datos.
 */
#include "tracks/sections/TTramoTrack.h"

#include "base/Pace.h"
#include "canvas/IDCcoord.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "geo/positions/Distances.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "tracks/fields/FieldTexts.h"
#include "tracks/painting/TDatosPintarTrack.h"

namespace {

constexpr int kTextWithoutBackground = 4;

bool Covers(const TTramoTrack& section) {
    return section.track && section.track->PuntoExiste(section.first) &&
           section.track->PuntoExiste(section.last);
}

// Calls visit(waypoint) for those of the track that lie within the section, until it answers true.
template <class Visit>
bool AnyWaypoint(const TTramoTrack& section, Visit visit) {
    // FindPoint jumps to the next point with a waypoint and i++ steps past it. The dereference
    // below relies on its answering just such points.
    for (int i = section.first; Covers(section); i++) {
        i = FindPoint(*section.track, TrackBox::kWaypoint, i, section.last);
        if (i < 0) break;
        if (visit(*section.track->puntos[i].Baliza())) return true;
    }
    return false;
}

// Anything below -1000 stands for an altitude that is not known.
bool IsKnownAltitude(double altitude) { return altitude >= -1000; }

// One unknown end is enough, since these figures come from the difference between both.
bool LacksAltitudes(const SectionFigures& section, TEnumCampo field) {
    const TEnumTipoMagnitudes kind = Magnitud_Campo(field);
    return (kind == MAG_Altitude || kind == MAG_VerticalSpeed) &&
           !(IsKnownAltitude(section.start.alt) && IsKnownAltitude(section.end.alt));
}

}  // namespace

TTramoTrack::TTramoTrack(TVolGPS* owner, ETipoTramo of_kind)
    : TElementoGPS(OBJ_TrackSection, owner), kind(of_kind), track(owner) {}

// What Walk has kept belongs to the old range. Writing first or last directly would leave it
// stale.
void TTramoTrack::SetRange(int from, int to) {
    first = from, last = to;
    walked_.reset();
}

TDatosTramoTrack* TTramoTrack::Datos() const {
    return Covers(*this) ? track->puntos[first].DatosTramo() : nullptr;
}

// Makes data on demand just for a section that starts at point 0 and does not fill the whole
// track. A later section gets what its first point already has, perhaps null.
TDatosTramoTrack* TTramoTrack::MakeDatos() {
    const bool isWhole = first == 0 && last + 1 == track->NumeroPuntos();
    return Datos() || first || isWhole ? Datos() : track->SetHdrTramo0();
}

TTempsUTC TTramoTrack::Hora_Inicio() const {
    return Covers(*this) ? TTempsUTC(TTemps(track->puntos.TimeAt(first))) : TTempsUTC();
}
TTempsUTC TTramoTrack::Hora_Final() const {
    return Covers(*this) ? TTempsUTC(TTemps(track->puntos.TimeAt(last))) : TTempsUTC();
}

// Answers -1 before the section, 0 within it and 1 after it. Both ends count as within, so a time
// on the border of two sections lies in both.
int TTramoTrack::Temps_Interior(const TTempsUTC& t) const {
    return t < Hora_Inicio() ? -1 : t > Hora_Final();
}

void TTramoTrack::Exporta_a_WPT(TBaliza& waypoint) const { waypoint.Coord = Figures().start; }

// ---- Figures and fields

SectionFigures TTramoTrack::Figures() const {
    SectionFigures f;
    if (!Covers(*this)) return f;
    const PointBlock& points = track->puntos;
    // Invalid fixes at the ends are passed over: with 10, 11 and 20 invalid in 10-20, the figures
    // run from 12 to 19. The loops keep from <= to, even if no fix is valid, and the clamp below
    // needs that.
    int from = first, to = last;
    while (from < last && points.IsInvalidFix(points[from])) from++;
    while (to > from && points.IsInvalidFix(points[to])) to--;
    const TPuntVol &a = points[from], &b = points[to];
    f.start = a.Coord;
    // The start may take its altitude from a later point, where the altitudes begin. In 10-50, an
    // answer of 14 reads point 14, 0 reads point 10 and 80 reads point 50.
    const int unknown = points.UnknownAltitudes(ChosenAltitudeSource());
    f.start.alt = points.AltitudeOf(points[std::clamp(unknown, from, to)]);
    f.end = b.Coord, f.end.alt = points.AltitudeOf(b);
    f.duration = points.TimeOf(b) - points.TimeOf(a);
    f.length = b.DistAcum - a.DistAcum;
    f.straight_distance = std::max(Distancia(a.Coord, b.Coord), 0.0);
    // With an unknown end the difference keeps its default, so that no marker value gets into the
    // climb or the glide ratio.
    if (IsKnownAltitude(f.start.alt) && IsKnownAltitude(f.end.alt))
        f.altitude_difference = f.end.alt - f.start.alt;
    // Sections of almost no duration keep the default speeds, as the division would give huge
    // ones.
    if (f.duration > 0.1)
        f.mean_speed = f.length / f.duration, f.vertical_speed = f.altitude_difference / f.duration;
    // A glide ratio needs a descent: 3000 straight with a difference of -150 gives 20. On the
    // level or in a climb it keeps its default.
    if (f.altitude_difference < -0.01) f.glide_ratio = f.straight_distance / -f.altitude_difference;
    return f;
}

// Worked out at the first request, because it visits each point of the section; Figures is cheap
// enough to be repeated.
const TTramoTrack::Walked& TTramoTrack::Walk() const {
    if (walked_) return *walked_;
    Walked& walked = *(walked_ = Walked{});
    if (!Covers(*this)) return walked;
    // Both extremes begin with the rate at the first point, hence the loop starts at the second.
    walked.max_vario = walked.min_vario = track->Vario(first);
    for (int i = first + 1; i <= last; i++)
        AddClimbRate(track->puntos, i, ChosenAltitudeSource(), walked.min_vario, walked.max_vario);
    walked.ascent = track->Calcula_Ascension_Acumulada(first, last, true);
    walked.descent = track->Calcula_Ascension_Acumulada(first, last, false);
    return walked;
}

// Reads points without a check of its own, so the caller must have made sure of Covers. An empty
// answer means that the field is no plain number of a section, unlike 0, which is a figure.
std::optional<double> TTramoTrack::Number(TEnumCampo field) const {
    const SectionFigures f = Figures();
    switch (field) {
        case CAMPO_DistanceFromStart:
            return track->puntos[first].DistAcum;
        case CAMPO_TrackStraightDistance:
            return f.straight_distance;
        case CAMPO_TrackDistance:
        case CAMPO_TrackDistanceWithClimbs:
        case CAMPO_CurrentSectionDistance:
            return f.length;
        case CAMPO_TrackAltitudeFromStartToEnd:
        case CAMPO_TrackAltitudeRange:
            return f.altitude_difference;
        case CAMPO_TrackTotalClimb:
        case CAMPO_CurrentSectionClimb:
            return Walk().ascent;
        case CAMPO_TrackTotalDescent:
        case CAMPO_CurrentSectionDescent:
            return Walk().descent;
        case CAMPO_TrackAverageSpeed:
        case CAMPO_TrackAverageSpeedInMovement:
        case CAMPO_CurrentSectionAverageSpeed:
        // The pace fields answer a speed as well; the unit set by the caller makes a pace of it.
        case CAMPO_TrackPace:
        case CAMPO_TrackPaceInMovement:
        case CAMPO_CurrentSectionAveragePace:
            return f.mean_speed;
        case CAMPO_TrackVerticalSpeed:
            return f.vertical_speed;
        // Two ends at the same place have no direction between them, so 0 is answered without
        // asking for one.
        case CAMPO_TrackHeading:
            return f.straight_distance > 0 ? Demora_Coords(f.start, f.end, false) : 0;
        case CAMPO_SectionHighestClimbRate:
            return Walk().max_vario;
        case CAMPO_SectionHighestSinkRate:
            return Walk().min_vario;
        case CAMPO_TrackFirstPoint:
            return first;
        case CAMPO_TrackLastPoint:
            return last;
        case CAMPO_SectionNumber:
            return number;
        default:
            return {};
    }
}

// The first section, while it has no style of its own, is drawn as the track says.
bool TTramoTrack::StyleField(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    const TDatosTramoTrack* own = Datos();
    if (!own && first == 0) {
        // The track's notes are not shown as those of a first section that covers just part of it.
        // The text stays empty, as the caller left it, but the field counts as answered.
        if (field == CAMPO_TrackNotes && last + 1 < track->NumeroPuntos()) return true;
        // The flag is down while the track is asked, so that it answers as if it had a single
        // section, and is then put back.
        const bool several = std::exchange(track->varios_tramos, false);
        const bool answered = track->Retorna_Val_Campo_Global2(field, value, p);
        track->varios_tramos = several;
        return answered;
    }
    if (!own) return false;
    if (field == CAMPO_TrackNotes) value.texto = own->Nombre;
    // Each value not set in the section's own data falls back on the track's: a width of 0 gives
    // track->ancho, and kNoColour the track's colour.
    if (field == CAMPO_TrackLineWidth) value.valor = own->AnchoPx > 0 ? own->AnchoPx : track->ancho;
    if (field == CAMPO_TrackColour) value.valor = (own->Color != kNoColour ? own->Color : track->color).color;
    if (field == CAMPO_TrackWidthOnGround) value.valor = std::max(own->AnchoM, 0.0f);
    if (field == CAMPO_TrackLineStyle)
        value.valor = own->TipoLinea >= 0 ? own->TipoLinea : track->estilo_linea;
    // The line style gets its text here and must leave before the general formatting below.
    if (field == CAMPO_TrackLineStyle) return DescribeLineStyle(*track, value), true;
    Prepara_String_Campo(field, value, p);
    return true;
}

// The value is emptied first, so a caller that gets false holds no leftovers from an earlier
// field.
bool TTramoTrack::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    value.valor = 0, value.texto = "";
    if (!Covers(*this)) return false;
    switch (field) {
        case CAMPO_LiveSlope:
            return track->Retorna_Valor_Tramo(first, last, field, value, p, false);
        case CAMPO_TrackAverageCadence:
            // An average is asked of the track under the field of the single points, here the
            // cadence, over the section's range.
            return track->Retorna_Valor_Tramo(first, last, CAMPO_Cadence, value, p, true);
        case CAMPO_TrackAverageHeartRate:
            return track->Retorna_Valor_Tramo(first, last, CAMPO_HeartRate, value, p, true);
        case CAMPO_TrackNotes:
        case CAMPO_TrackLineWidth:
        case CAMPO_TrackColour:
        case CAMPO_TrackWidthOnGround:
        case CAMPO_TrackLineStyle:
            return StyleField(field, value, p);
        case CAMPO_TrackDuration:
        case CAMPO_CurrentSectionTime:
            value.valor = Figures().duration;
            value.texto = DurationText(value.valor);
            return true;
        case CAMPO_CurrentSectionName:
        case CAMPO_ShownName:
            return Nom__Elemento(value.texto), true;
        case CAMPO_WaypointAttachedFiles:
            return DescribeAttachments(GetContenedor(), value), true;
        case CAMPO_TrackPace:
        case CAMPO_TrackPaceInMovement:
        case CAMPO_CurrentSectionAveragePace:
            value.unidad = UnitOfPace();
            break;
        default:
            break;
    }
    const std::optional<double> figure = Number(field);
    if (!figure) return false;
    // A zero may mean that nothing is known: a pace without speed, or a climb with an unknown end.
    // Those show "-", while a true difference of 0 between known altitudes is shown as a number.
    // International requests get the number in either case.
    const bool untold = IsPace(value.unidad) || LacksAltitudes(Figures(), field);
    if (!p.internacional && *figure == 0 && untold) return value.texto = "-", true;
    value.valor = *figure;
    value.texto << TruncInt(*figure);
    Prepara_String_Campo(field, value, p);
    return true;
}

bool TTramoTrack::Retorna_Descripcion_Listas(DString& text) {
    TCampos fields = FieldList(Config->Campos.Campos_Resumen_Tramo);
    fields.Elimina(CAMPO_TrackLineStyle2);
    Obten_String_Campos(text, fields, true);
    return true;
}

bool TTramoTrack::Pinta_Descripcion_Listas(IDC& dc, const TRectIG& r) {
    TCampos fields = FieldList(Config->Campos.Campos_Resumen_Tramo);
    fields.Elimina(CAMPO_TrackLineStyle2);
    dc.SetBkMode(kTextWithoutBackground);
    Pinta_Lista_Campos(dc, r, fields);
    return true;
}

// Must agree with the summary painted above: without configured fields one row is enough.
double TTramoTrack::GetHeightOnTreeView() {
    return *Config->Campos.Campos_Resumen_Tramo.c_str() ? kRowsWithSummary : 1;
}

// ---- Children

TContenedor* TTramoTrack::GetContenedor(int) { return Datos() ? Datos()->Contenedor.get() : nullptr; }

// The container hangs on the section's data, so that is made first. Where MakeDatos gives none,
// the answer is null.
TContenedor* TTramoTrack::CreateContenedor(TElementoGPS*) {
    if (MakeDatos() && !Datos()->Contenedor) Datos()->Contenedor = std::make_unique<TContenedor>(track);
    return GetContenedor();
}

// The visitor answers false so that the walk goes on through all the waypoints; the files come
// after them. The count includes whatever the list held before.
int TTramoTrack::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    AnyWaypoint(*this, [&](TBaliza& waypoint) { return children.Anyade(waypoint), false; });
    if (TContenedor* files = GetContenedor())
        for (TFitxCont& file : files->fitxers) children.Anyade(file);
    return children.Numero();
}

// Here the visitor answers true, which ends the search at the first waypoint.
bool TTramoTrack::TieneHijos() const {
    return (Datos() && Datos()->Contenedor) || AnyWaypoint(*this, [](TBaliza&) { return true; });
}

bool TTramoTrack::Aceptas_Drag(TElementoGPS& e, bool) { return e.Tipo() == OBJ_AttachedFile; }

// The order of the tests matters: a child of another kind, or a copy, is turned down before a
// container is made for it.
bool TTramoTrack::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) {
    return child.Tipo() == OBJ_AttachedFile && !p.copia && CreateContenedor() &&
           GetContenedor()->Inserta_Hijo(child, p, error);
}

bool TTramoTrack::Saca_Hijo(TElementoGPS& child) {
    return GetContenedor() && GetContenedor()->Saca_Hijo(child);
}

// ---- On the map

bool TTramoTrack::Incre_Extremos(TRectCoord& r) {
    return track && track->Incre_Extremos_Punts(r, first, last);
}

void TTramoTrack::Pinta_Elemento(IDCcoord& dc, TParamsSubTDib*, TTElementoGPS_Sels* sels) {
    // A section paints itself just as a selection; without selection flags there is nothing to add
    // to the track's own line.
    if (!Covers(*this) || !sels || !sels->flags_pintar) return;
    const TColorIG colour =
        (Datos() && Datos()->Color != kNoColour ? Datos()->Color : track->color).Negative2();
    TDatosPintarTrack request;
    // The request holds a pointer to the local colour, so it must not outlive this call.
    request.inicio = first, request.fin = last, request.color = &colour;
    track->Pinta(dc, request);
}

// Draws the section as a triangle standing upright in the 3D view, with its climb, straight
// distance and glide ratio as labels. It does nothing outside OpenGL, when switched off in the
// settings, or if an end cannot be projected.
void TTramoTrack::Dibuja_Triangulo(IDCcoord& dc, const TColorIG& line, const TColorIG& text,
                                   bool hypotenuse) {
    constexpr double kLeastLabelled = 100;  // pixels
    const SectionFigures f = Figures();
    IDCOpenGL* gl = dc.InOpenGL();
    vector3D a, b;
    if (!gl || !Config->_3D.See_3d_Distances || !dc.Coord_a_Proy(f.start, a) || !dc.Coord_a_Proy(f.end, b))
        return;
    // The base lies at the lower end: with heights 500 and 800 it is at 500, so one upright has no
    // length and the other spans 300.
    const double base = std::min(a.z, b.z);
    const vector3D a_foot(a.vec2D(), base), b_foot(b.vec2D(), base);
    dc.SetPen(line);
    gl->UsePen();
    if (hypotenuse) gl->Line(a, b);
    gl->Line(a, a_foot), gl->Line(b, b_foot), gl->Line(a_foot, b_foot);

    // Measured on the screen and not on the ground, so labels come and go with the zoom. A side
    // with a corner that cannot be projected counts as short.
    const auto is_long = [&](const vector3D& from, const vector3D& to) {
        vector2D p, q;
        return dc.cvar_matrix(from, p) && dc.cvar_matrix(to, q) && distancia(p, q) > kLeastLabelled;
    };
    const auto label = [&](const vector3D& from, const vector3D& to, TEnumCampo field, double figure) {
        TValCampo value(figure, "", nullptr);
        TParamsRetValCampo with_unit{.con_unidad = true};
        Prepara_String_Campo(field, value, with_unit);
        gl->Pinta_Texto_3D((from + to) / 2, value.texto, false);
    };
    dc.SetTextColor(text);
    gl->SetColor(text);
    const vector3D top = a.z > b.z ? a : b, foot(top.vec2D(), base);
    if (is_long(top, foot))
        label(top, foot, CAMPO_TrackAltitudeFromStartToEnd, std::abs(f.altitude_difference));
    // A short base also drops the label of the hypotenuse.
    if (!is_long(a_foot, b_foot)) return;
    label(a_foot, b_foot, CAMPO_TrackStraightDistance, f.straight_distance);
    // The ratio is above 0 just for a descent, so a climbing section gets no such label.
    if (hypotenuse && f.glide_ratio > 0) label(a, b, CAMPO_TrackGlideRatioInStraightLine, f.glide_ratio);
}
