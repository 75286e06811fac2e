/*
 * Answers for a list which rows there are and what each cell holds, by an index in the order of
 * the data. `ListRows::Of` picks a subclass for the kind of list. The subclasses differ in how
 * they count and find rows, while the base turns a row and a field into a value, a number to sort
 * by or a line of text. Values are fetched through the virtual `Fetch`, so a subclass that
 * overrides it or `HolderOf` redirects them all at once. Rows read from a track or from numbered
 * children are looked up anew at each call, but `ListedRows` holds a copy that is renewed only by
 * `Reread`.
 */
#include "frames/lists/ListRows.h"

#include <unordered_map>

#include "dialogs/FormFields.h"
#include "elements/fields/FieldFormat.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/markup/HtmlText.h"
#include "tracks/TrackCache.h"

namespace {

bool IsHalfAPosition(TEnumCampo field) {
    return field == CAMPO_WaypointLongitude || field == CAMPO_WaypointLatitude;
}

// The children that an element counts and numbers itself.
class NumberedRows : public ListRows {
public:
    explicit NumberedRows(TElementoGPS& element) : ListRows(element) {}
    int Count() const override { return Element() ? Element()->Numero() : 0; }
    TElementoGPS* At(int index) const override {
        return index >= 0 && index < Count() ? Element()->ElemN(index) : nullptr;
    }
    int IndexOf(const TElementoGPS& row) const override {
        if (!Element()) return -1;
        // The element's own answer counts only if `At` gives back the very same row. An index of
        // -1 fails that test too, as `At(-1)` is null.
        if (const int told = Element()->Indice_Subobjeto(&row); At(told) == &row) return told;
        // their list knows
        if (row.Tipo() == OBJ_Waypoint || !At(0) || At(0)->Tipo() == OBJ_Waypoint) return -1;
        // A search through all the rows, reached only by children that aren't waypoints and that
        // the element couldn't number itself.
        for (int i = 0, count = Count(); i < count; i++)
            if (At(i) == &row) return i;
        return -1;
    }
};

// The route knows the legs.
class RouteRows : public NumberedRows {
public:
    using NumberedRows::NumberedRows;

private:
    // Asks the route by index instead of asking the waypoint, so `HolderOf` plays no part in these
    // values. The index of the row goes in unchanged, since rows and waypoints are numbered alike
    // here.
    bool Fetch(int index, TEnumCampo field, TValCampo& value, bool international) const override {
        TParamsRetValCampo request{.internacional = international, .lists = true};
        return Element() && Element()->Retorna_Val_Campo_Punto(field, index, value, request);
    }
};

class TrackRows : public ListRows {
public:
    // The first reading fills `version_` and `layout_`, so that a later `Reread` tells only what
    // has changed since the list was made.
    explicit TrackRows(TVolGPS& track) : ListRows(track) { TrackRows::Reread(); }

    Change Reread() override {
        if (!Track()) return Change::Order;
        CatchUp(*Track());
        // Both marks are exchanged before either is judged, or a change of layout would leave the
        // old version behind and be told again as new values next time. A version going from 7 to
        // 8 with the same layout gives `Values`; a new layout gives `Order`, whatever the version.
        const bool changed = std::exchange(version_, Track()->Version()) != Track()->Version();
        const bool moved = std::exchange(layout_, Track()->puntos.Layout()) != Track()->puntos.Layout();
        return moved ? Change::Order : changed ? Change::Values : Change::Nothing;
    }

protected:
    // The cast holds because the constructor takes nothing but a `TVolGPS`. Once the track is gone
    // this is null, which the callers test.
    TVolGPS* Track() const { return static_cast<TVolGPS*>(Element()); }

private:
    unsigned long long version_ = 0;
    unsigned layout_ = 0;
};

class PointRows : public TrackRows {
public:
    using TrackRows::TrackRows;
    int Count() const override { return Track() ? Track()->NumeroPuntos() : 0; }
    TElementoGPS* At(int index) const override { return Track() ? Track()->GetSubObjeto(index) : nullptr; }
    int IndexOf(const TElementoGPS& row) const override {
        return Track() ? Track()->Indice_Subobjeto(&row) : -1;
    }
    std::optional<double> Number(int index, TEnumCampo field) const override {
        // A position isn't one number, so it is left to the base, which sorts it by latitude. For
        // other fields the track's answer is final, even an empty one.
        TVolGPS* track = field == CAMPO_PointCoordinates ? nullptr : Track();
        return track ? track->PointValue(field, index) : ListRows::Number(index, field);
    }
};

// A waypoint of a track knows the index of its point.
class RoadbookRows : public TrackRows {
public:
    using TrackRows::TrackRows;
    int Count() const override { return Track() ? Track()->Numero() : 0; }
    TElementoGPS* At(int index) const override {
        TVolGPS* track = Track();
        // The entry's `Codigo` is the index of its point, so the row is the point and not the
        // waypoint. If entry 2 has the code 140, row 2 is point 140.
        return track && track->Existe(index) ? track->GetSubObjeto((*track)[index].Codigo) : nullptr;
    }
    int IndexOf(const TElementoGPS& row) const override {
        const auto* point = dynamic_cast<const TPuntVol*>(&row);
        // Takes either the point or its waypoint, as a selection may hold one or the other. A
        // point without a waypoint is no row and gives -1.
        const TBaliza* waypoint = point ? point->Baliza() : dynamic_cast<const TBaliza*>(&row);
        return Track() && waypoint ? Track()->Busca(waypoint) : -1;
    }
    // A place may lie beside its point.
    std::pair<TElementoGPS*, TEnumCampo> HolderOf(int index, TEnumCampo field) const override {
        auto* const point = static_cast<TPuntVol*>(At(index));
        const bool isOfPlace = field == CAMPO_PointCoordinates && point && point->Baliza();
        if (!isOfPlace || IsEndMark(*point)) return {point, field};
        // The waypoint knows its position under another field, so holder and field must change
        // together.
        return {point->Baliza(), CAMPO_WaypointCoordinates};
    }
    // The base is called for its catching up, but its answer is dropped: the rows are waypoints,
    // and the marks of the track aren't relied on to tell of their order.
    Change Reread() override { return TrackRows::Reread(), Change::Order; }
};

class SectionRows : public TrackRows {
public:
    using TrackRows::TrackRows;
    int Count() const override { return Track() ? Track()->tramos->Numero() : 0; }
    TElementoGPS* At(int index) const override {
        return index >= 0 && index < Count() ? &(*Track()->tramos)[index] : nullptr;
    }
    int IndexOf(const TElementoGPS& row) const override {
        const auto* section = dynamic_cast<const TTramoTrack*>(&row);
        return Track() && section ? Track()->tramos->Busca_Numero(section) : -1;
    }
    Change Reread() override { return TrackRows::Reread(), Change::Order; }
};

// The children of an element that only lists them. Those of a log book are its flights, whatever their year.
class ListedRows : public ListRows {
public:
    explicit ListedRows(TElementoGPS& element) : ListRows(element) { ListedRows::Reread(); }
    int Count() const override { return Element() ? int(children_.size()) : 0; }
    TElementoGPS* At(int index) const override {
        return index >= 0 && index < Count() ? children_[size_t(index)] : nullptr;
    }
    int IndexOf(const TElementoGPS& row) const override {
        const auto found = indexes_.find(&row);
        // The index is checked against the row, because a new element may lie at the address of
        // one that is gone and still has its entry here.
        return found != indexes_.end() && At(found->second) == &row ? found->second : -1;
    }
    Change Reread() override {
        children_.clear();
        indexes_.clear();
        if (Element()) AddChildren(*Element());
        return Change::Order;
    }

private:
    void AddChildren(TElementoGPS& parent) {
        VectorP<TElementoGPS> children(100, 1000, false);
        parent.ObtenHijos_Adv(children, nullptr);
        for (TElementoGPS& child : children) {
            // The dates of a log book are opened and don't become rows themselves. A child met
            // twice keeps its first place: A, a date with B and C, then A again give the rows A,
            // B, C. The index is taken before the child is appended, so both containers stay in
            // step.
            if (child.Tipo() == OBJ_LogBookDate)
                AddChildren(child);
            else if (indexes_.emplace(&child, int(children_.size())).second)
                children_.emplace_back(&child);
        }
    }

    std::vector<RefElemento> children_;
    std::unordered_map<const TElementoGPS*, int> indexes_;  // only compared
};

// Of a way by road the waypoints that tell something.
class RoadRows : public ListedRows {
public:
    using ListedRows::ListedRows;

private:
    bool Fetch(int index, TEnumCampo field, TValCampo& value, bool international) const override {
        TParamsRetValCampo request{.internacional = international, .lists = true};
        const TElementoGPS* const waypoint = At(index);
        // The number shown is the place in this list, while the route counts the waypoints left
        // out as well. Row 4 that is waypoint 37 of the route shows 5, and its other values are
        // asked for with 37.
        if (waypoint && field == CAMPO_LegWptNumber)
            return value.valor = index + 1, value.texto = DString() << index + 1, true;
        return waypoint && Element()->Retorna_Val_Campo_Punto(field, Element()->Indice_Subobjeto(waypoint),
                                                              value, request);
    }
};

}  // namespace

// The kind must fit the element: these casts are to references and throw `std::bad_cast` if it
// doesn't.
std::unique_ptr<ListRows> ListRows::Of(TElementoGPS& element, ListKind kind) {
    switch (kind) {
        case LIST_Points:
            return std::make_unique<PointRows>(dynamic_cast<TVolGPS&>(element));
        case LIST_Roadbook:
            return std::make_unique<RoadbookRows>(dynamic_cast<TVolGPS&>(element));
        case LIST_Sections:
            return std::make_unique<SectionRows>(dynamic_cast<TVolGPS&>(element));
        case LIST_RouteWaypoints:
            if (dynamic_cast<TTrackRutaBase&>(element).EsRutaOnRoad())
                return std::make_unique<RoadRows>(element);
            return std::make_unique<RouteRows>(element);
        case LIST_Waypoints:
        case LIST_Tracks:
        case LIST_Routes:
            return std::make_unique<NumberedRows>(element);
        case LIST_Fleet:  // without the user's own receiver while that is off
        case LIST_FleetHistory:
        case LIST_Maps:  // as they lie on each other, which the arrows change
            return std::make_unique<ListedRows>(element);
        default:
            // Numbered access needs a first child to prove that it works. An element without one
            // gets the copied list, and so does a log book, whose dates have to be opened.
            if (kind != LIST_LogBook && element.Numero() > 0 && element.ElemN(0))
                return std::make_unique<NumberedRows>(element);
            return std::make_unique<ListedRows>(element);
    }
}

// Short distances are in metres, and long ones in kilometres.
static bool EachHasItsUnit(TEnumCampo field) {
    return MagnitudeShown(field, Magnitud_Campo(field)) == MAG_Distance;
}

// Hours, minutes and seconds, or days.
static bool IsSpanOfTime(TEnumCampo field) { return Magnitud_Campo(field) == MAG_Duration; }

bool ListRows::Fetch(int index, TEnumCampo field, TValCampo& value, bool international) const {
    const auto [holder, own] = HolderOf(index, field);
    return holder && holder->Retorna_Val_Campo_Global1(own, value, international, false);
}

bool ListRows::Value(int index, TEnumCampo field, TValCampo& value) const {
    return Fetch(index, field, value, false);
}

std::optional<double> ListRows::Number(int index, TEnumCampo field) const {
    // Positions have no single value to sort by: longitude is used for its own field and latitude
    // for the rest. A place that isn't filled in has no number.
    if (IsHalfAPosition(field) || Magnitud_Campo(field) == MAG_Coordinate) {
        TElementoGPS* const holder = HolderOf(index, field).first;
        const TPuntoCoord* place = holder ? holder->CoordPtr(-1) : nullptr;
        if (!place || !place->Rellenado()) return {};
        return field == CAMPO_WaypointLongitude ? place->Lon() : place->Lat();
    }
    TValCampo value;
    // A cell without text has no number either, so that it isn't taken for a 0.
    if (!Fetch(index, field, value, true) || !value.comun || !value.texto.strlen()) return {};
    return value.valor;
}

DString ListRows::Text(int index, TEnumCampo field, bool otherUnit) const {
    TValCampo value;
    if (!Value(index, field, value)) return {};
    if (IsPictureField(field)) return TStringNomFitx(value.texto).nom_fitx_sinext();
    if (const TStringNomFitx file = value.texto;
        Magnitud_Campo(field) == MAG_FileName && file.Path_Absoluto())
        return file.nom_fitx_ext();
    // Tabs are replaced after the conversion, which catches those that come out of the HTML too.
    value.texto = TextOfHtml(value.texto);
    value.texto.Sustituye('\t', ' ');
    const auto unit = value.unidad > 0 ? TEnumUnidades(value.unidad) : Unidad_Campo(field);
    // `WithUnit` leaves these units out of the column's name, so the text has to tell them even
    // when the unit is the usual one. A distance reads "850 m", but an altitude in the column's
    // own unit stays a bare number.
    const bool told = EachHasItsUnit(field) || (IsSpanOfTime(field) && forms::ParseNumber(value.texto));
    if (otherUnit && value.texto.strlen() && (unit != Unidad_Campo(field) || told))
        value.texto << " " << Unidades.Nombre_Unidad(unit);
    // A member of a local isn't moved by a plain `return`; it would be copied.
    return std::move(value.texto);
}

bool IsPictureField(TEnumCampo field) {
    const TEnumTipoMagnitudes magnitude = Magnitud_Campo(field);
    return magnitude == MAG_Icon || magnitude == MAG_Picture;
}

bool IsNumberField(TEnumCampo field) {
    // The magnitudes named here are no numbers, whatever `IsMagnitudeString` says of them.
    switch (const TEnumTipoMagnitudes magnitude = Magnitud_Campo(field)) {
        case MAG_Icon:
        case MAG_Picture:
        case MAG_Icon3D:
        case MAG_Attachments:
        case MAG_Font:
        case MAG_Projection:
        case MAG_Address:
            return false;
        default:
            return !Unidades.IsMagnitudeString(magnitude);
    }
}

DString WithUnit(DString name, TEnumCampo field) {
    // The exceptions must match those in `Text`, or a unit would be shown twice or not at all.
    if (const char* unit = Str_Unidad_Campo(field);
        *unit && !IsHalfAPosition(field) && !EachHasItsUnit(field) && !IsSpanOfTime(field))
        name << " [" << unit << "]";
    return name;
}
