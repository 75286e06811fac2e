#include "tracks/fields/TCategoria.h"

#include "base/TRegistroUsuario.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/markup/CJSON.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"
#include "tracks/fields/CategoryFilters.h"
#include "tracks/fields/FieldTexts.h"

const TEnumCampo TCategoria::kFirst = CAMPO_CategoryLanguage;
const TEnumCampo TCategoria::kLast = CAMPO_CategoryTerrain;

bool TCategoria::IsCategory(TEnumCampo field) { return field >= kFirst && field <= kLast; }

namespace {

constexpr auto kMagnitudeOfSets = TEnumTipoMagnitudes(107);
constexpr int kNoFilter = -1, kOwnLanguage = -2;

struct Kind {
    const char* key = "";
    int min = 0, max = -1, fallback = -1;
    LanguageText first_text{};  // for the value 1; the others follow
};

// By their fields.
constexpr Kind kKinds[] = {
    {"language", 0, 0, -1},
    {"dificulty", 1, 5, 2, TIdiomaDefGPS::Menu(510)},  // "Very easy"
    {"activity", 1, 26, 3, TIdiomaDefGPS::Menu(489)},  // "Cycling"
    {"rating", 1, 5, 3, TIdiomaDefGPS::Menu(620)},     // "Poor"
    {"cyclability", 1, 2, 0},
    {"circular", 1, 2, 2},
    {"terrain", 1, 14, 0, TIdiomaDefGPS::Menu(711)},  // "Asphalt"
};

Kind KindOf(TEnumCampo field) {
    return TCategoria::IsCategory(field) ? kKinds[field - TCategoria::kFirst] : Kind();
}

// Those that came later have their texts elsewhere.
const char* LateActivity(int value) {
    switch (value) {
        case 22:
            return PtrIdiomaDef->MovingMap[122];  // "Car"
        case 23:
            return PtrIdiomaDef->Menu[749];  // "Other"
        case 24:
            return PtrIdiomaDef->Menu[875];  // "Trail running"
        case 25:
            return PtrIdiomaDef->Menu[920];  // "Electric bike"
        case 26:
            return PtrIdiomaDef->Menu[275];  // "Geocaching"
        default:
            return nullptr;
    }
}

DString ValueText(TEnumCampo field, int value) {
    constexpr int kYes = 2;
    if (field == CAMPO_CategoryLanguage && value >= 0) {
        const DString name = WithoutMenuKey(TIdiomaDef::Nombre_Idioma(value));
        return name.strchr('|') < 0 ? name : name.SubString(0, name.strchr('|'));
    }
    const Kind kind = KindOf(field);
    if (value < kind.min || value > kind.max) return PtrIdiomaDef->Layers[18];  // "Not set"
    if (field == CAMPO_CategoryActivity && LateActivity(value)) return LateActivity(value);
    return kind.first_text.n ? DString(kind.first_text.Next(value - 1).c_str()) : YesNoText(value == kYes);
}

}  // namespace

TCategoria::TCategoria(TEnumCampo field, signed char value, bool single)
    : campo(field), valor(value), multiple(!single && Magnitud_Campo(field) == kMagnitudeOfSets) {}

TCategoria& TCategoria::operator=(const TCategoria& other) {
    campo = other.campo, valor = other.valor;
    multiple = Magnitud_Campo(campo) == kMagnitudeOfSets;
    return *this;
}

TCategoria& TCategoria::operator=(int value) {
    if (!multiple)
        valor = value;
    else if (value >= 0 && value < 32)
        valor = int(1u << value);
    return *this;
}

TCategoria& TCategoria::operator=(const DString& numbers) {
    if (!multiple) return *this = numbers.atoi();
    valor = 0;
    const TPalabrasStr parts(numbers, ",");
    for (int i = 0; i < parts.Numero; i++)
        if (const int value = std::atoi(parts[i]); value >= 0 && value < 32) valor |= int(1u << value);
    return *this;
}

int TCategoria::Get_Default_Value(TEnumCampo field) {
    constexpr int kActivityOfVehicle[] = {4, 1, 22, 17};
    if (field == CAMPO_CategoryActivity && Registro.EsVarnoGPS_Ulsen()) return kActivityFlying;
    const int vehicle = Config->TiempoReal.Vehicle_Type;
    const bool by_vehicle =
        field == CAMPO_CategoryActivity && vehicle >= 0 && vehicle < std::ssize(kActivityOfVehicle);
    return by_vehicle ? kActivityOfVehicle[vehicle] : KindOf(field).fallback;
}

int TCategoria::Get_Min_Value(TEnumCampo field) { return KindOf(field).min; }

int TCategoria::Get_Max_Value(TEnumCampo field) {
    return field == CAMPO_CategoryLanguage ? TIdiomaDef::Numero_Idiomas() - 1 : KindOf(field).max;
}

int TCategoria::Get_Ordered_Value(TEnumCampo field, int position) {
    constexpr int kFirstActivities[] = {1, 2, 3, 25, 4, 5, 24, 6, 26};
    if (field != CAMPO_CategoryActivity || position < 1) return position;
    return position <= std::ssize(kFirstActivities) ? kFirstActivities[position - 1] : position - 3;
}

const char* TCategoria::GetCategotyType(TEnumCampo field) { return KindOf(field).key; }

void TCategoria::Get_Descripcion(DString& text, bool numbers) const {
    text = multiple ? DString() : ValueText(campo, valor);
    if (!multiple) return;
    for (int value = Get_Min_Value(campo); valor != -1 && value <= Get_Max_Value(campo); value++) {
        if (!(valor >> value & 1)) continue;
        text.AddCommaSical();
        numbers ? text << value : text << ValueText(campo, value);
    }
    if (!numbers && !text.strlen()) text = ValueText(campo, -1);
}

void TCategoria::Get_Lista_Campo(VectorP<TValCampo>& choices) const {
    for (int position = Get_Min_Value(campo); position <= Get_Max_Value(campo); position++) {
        const int value = Get_Ordered_Value(campo, position);
        if (const DString text = ValueText(campo, value); text.strlen())
            choices.Anyade(std::make_unique<TValCampo>(value, text, nullptr).release());
    }
}

TintConfig& CategoryFilter(TEnumCampo field) {
    auto& t = Config->Tracks;
    switch (int(field)) {
        case CAMPO_CategoryDifficulty:
            return t.Filtro_Categoria_Dificultad;
        case CAMPO_CategoryActivity:
            return t.Filtro_Categoria_Actividad;
        case CAMPO_CategoryRating:
            return t.Filtro_Categoria_Rating;
        case CAMPO_CategoryCyclable:
            return t.Filtro_Categoria_Ciclability;
        case CAMPO_CategoryCircular:
            return t.Filtro_Categoria_Circular;
        case CAMPO_CategoryTerrain:
            return t.Filtro_Categoria_Terreno;
        default:
            break;
    }
    if (t.Filtro_Categoria_Idioma3 == kOwnLanguage)
        t.Filtro_Categoria_Idioma3 = int(Config->General.num_idioma);
    return t.Filtro_Categoria_Idioma3;
}

bool AnyCategoryFilter() {
    for (int field = TCategoria::kFirst; field <= TCategoria::kLast; field++)
        if (CategoryFilter(TEnumCampo(field)) != kNoFilter) return true;
    return false;
}

bool TCategoria::TrackFiltrado() const {
    const int filter = CategoryFilter(campo);
    if (filter == kNoFilter) return true;
    if (valor == -1) return campo != CAMPO_CategoryActivity;
    return multiple ? valor >> filter & 1 : valor == filter;
}

std::unique_ptr<CJSON> TCategoria::Get_Descripciones() {
    std::unique_ptr<CJSON> all(CJSON::CreateObject());
    for (int number = kFirst; number <= kLast; number++) {
        const auto field = TEnumCampo(number);
        CJSON *const category = CJSON::CreateObject(), *const values = CJSON::CreateArray();
        all->AddItemToObject(GetCategotyType(field), category);
        DString name;
        Nombre_Campo(field, name);
        category->AddNumberToObject("id", number);
        category->AddStringToObject("name", name);
        category->AddItemToObject("values", values);
        for (int position = Get_Min_Value(field); position <= Get_Max_Value(field); position++) {
            CJSON* const value = CJSON::CreateObject();
            values->AddItemToArray(value);
            value->AddNumberToObject("id", Get_Ordered_Value(field, position));
            value->AddNumberToObject("order", position);
            value->AddStringToObject("name", ValueText(field, Get_Ordered_Value(field, position)));
        }
    }
    return all;
}
