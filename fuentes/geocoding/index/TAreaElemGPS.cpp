/*
 * Presents the areas of a map's address index as a tree of elements that can be listed, drawn and
 * asked for properties. An element holds little more than its area number and fetches levels,
 * counts and rectangles from the shared index when they are asked for. Children are built one
 * level at a time from the index's ChildAreas and owned by their parent. Area 0 is the root and
 * takes its own path in several methods, as it stands for the whole index.
 */
#include "geocoding/index/TAreaElemGPS.h"

#include "base/TCodePageHelper.h"
#include "canvas/IDCcoord.h"
#include "commands/Commands.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "geocoding/index/TIndiceGeoCodesMPVF.h"

namespace {

constexpr int kAreaIcon = 19;

// The order must match the rows of kFields: a row's position there is cast to a Field when a value
// is asked for.
enum Field { Name, Level, Number, SubAreas, Streets, Keyboard, Postcode, Rectangle };
constexpr struct {
    const char *key, *label;
    TEnumTipoMagnitudes magnitude;
} kFields[] = {{"IndexGC::Name", "{L6}", MAG_None},           // "Name"
               {"IndexGC::Level", "{K421}", MAG_None},        // "Level"
               {"IndexGC::narea", "{K438}", MAG_Counter},     // "Number of the area"
               {"IndexGC::Numero", "{K439}", MAG_Counter},    // "Number of areas in it"
               {"IndexGC::nstreets", "{K440}", MAG_Counter},  // "Number of streets"
               {"IndexGC::keyboard", "{K441}", MAG_None},     // "Keyboard"
               {"IndexGC::zip", "{E280}", MAG_None},          // "Postcode"
               {"IndexGC::rect", "{K419}", MAG_None}};        // "Extent"

}  // namespace

// The name is fetched once and kept; the root gets a fixed one without asking the index.
TAreaElemGPS::TAreaElemGPS(TIndiceGeoCodesMPVF& index, int area, TElementoGPS* parent)
    : TElementoGPS(OBJ_Other, parent), index_(index), area_(area) {
    nombre = area ? index.DescribeArea(area).name : DString("Areas");
}

// The children are destroyed after this body, along with the members. With padre cleared first,
// none of them still points at a half-destroyed parent by then.
TAreaElemGPS::~TAreaElemGPS() {
    for (const auto& child : children_) child->padre = nullptr;
}

void TAreaElemGPS::Nom__Elemento(DString& text) {
    text = area_ ? nombre.c_str() : PtrIdiomaDef->Mapas[21968];  // "Areas"
}

bool TAreaElemGPS::TieneHijos() const {
    return area_ ? index_.DescribeArea(area_).subAreas > 0 : index_.HasAreas();
}

// Later calls hand out the same elements, so pointers to them stay valid. The returned number
// counts the whole list, including what the caller had in it before.
int TAreaElemGPS::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    if (children_.empty())
        for (const int child : index_.ChildAreas(area_))
            children_.push_back(std::make_unique<TAreaElemGPS>(index_, child, this));
    for (const auto& child : children_) children.Anyade(*child);
    return children.Numero();
}

// Compares addresses and looks only among children already made; it never makes new ones.
bool TAreaElemGPS::Busca_Elemento_GPS(const TElementoGPS& element) const {
    return &element == this || std::ranges::any_of(children_, [&](const auto& child) {
        return child->Busca_Elemento_GPS(element);
    });
}

bool TAreaElemGPS::Incre_Extremos(TRectCoord& rect) {
    return rect.Incrementa(index_.DescribeArea(area_).rect);
}

TDibIG* TAreaElemGPS::GetIcon(int& icon, TStringNomFitx& file) {
    icon = kAreaIcon;
    file = "";
    return nullptr;
}

int TAreaElemGPS::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    menu.Anyade_Comanda(CMD_ZoomToElement);
    menu.Anyade_Comanda(CMD_Properties);
    return true;
}

void TAreaElemGPS::Pinta_Elemento(IDCcoord& idc, TParamsSubTDib*, TTElementoGPS_Sels*) {
    TRectCoord rect;
    if (!Incre_Extremos(rect)) return;
    TPuntoCoord corners[4];
    rect.Exporta_Perimetro(corners);
    // The fifth point closes the outline: for i = 4 the remainder 4 % 4 is 0, the first corner
    // again. If one corner can't be converted, nothing is drawn.
    std::array<TPointIG, std::size(corners) + 1> outline;
    for (size_t i = 0; i < outline.size(); i++)
        if (!idc.cvar(corners[i % std::size(corners)], outline[i])) return;
    idc.SetPen(TColoresIG::LtBlue, 1);
    idc.Polyline(outline.data(), int(outline.size()));
}

void TAreaElemGPS::Obten_Campos_Props(TCampos& fields) {
    for (const auto& field : kFields)
        fields.Anyade(RegistraCampo(field.key, field.label, field.magnitude, -1, -1, 1));
}

bool TAreaElemGPS::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo&) {
    const auto number = [&](long long n) {
        return value.valor = double(n), value.texto = DString() << n, true;
    };
    const auto text = [&](const DString& t) { return value.texto = t, true; };
    // This is the memory of the whole index, so each area gives the same figure.
    if (field == CAMPO_ElementMemoryInUse) return number(index_.Memoria_Estimada());
    const char* key = IDCampoRegistrado(field);
    // A string_view can't be built from a null pointer, hence the replacement for a field without
    // a key.
    const auto* known =
        std::ranges::find(kFields, std::string_view(key ? key : ""), [](const auto& f) { return f.key; });
    if (known == std::end(kFields)) return false;
    const TIndiceGeoCodesMPVF::AreaFacts area = index_.DescribeArea(area_);
    const TRectCoordf& r = area.rect;
    switch (Field(known - kFields)) {
        case Name:
            return text(nombre);
        case Level:
            return number(area.level);
        case Number:
            return number(area_);
        case SubAreas:
            return number(area.subAreas);
        case Streets:
            // Counting may load many street groups, so it waits until this field is asked for, and
            // the result is kept.
            return number(streets_ < 0 ? streets_ = index_.Calcula_ncalles(area_) : streets_);
        case Keyboard:
            return text(DUString(index_.Keyboard()).Texto());
        case Postcode:
            return text(area.postcodes);
        case Rectangle:
            return text(r.Lleno() ? DString().Dsprintf("%.4f,%.4f / %.4f,%.4f", r.w, r.s, r.e, r.n)
                                  : DString());
    }
    return false;
}
