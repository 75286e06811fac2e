/*
 * Lets the user choose a projection and a datum, and edit the projection's parameters in fields
 * built from its own parameter list. Init ties the frame to a projection of the caller and must
 * run before anything else here, since the other methods work through projection_. Choosing
 * another projection changes it at once and rebuilds the fields; what is typed in them reaches it
 * only through Lee or Lee_Parametros. parameters_ and editors_ go together by index, and codes_
 * goes with the items of the projection list in the same way.
 */
#include "dialogs/coordinates/TFrame_Proyecciones.h"

#include "base/DecimalMark.h"
#include "dialogs/coordinates/TForm_Importar_Unidades_Offsets.h"
#include "dialogs/coordinates/TFrame_Coordenada_Angular.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "geo/projections/TProyeccion.h"
#include "settings/TConfig.h"
#include "vcl/controls/Buttons.h"
#include "vcl/forms/AutoLayout.h"
#include "vcl/lists/Lists.h"

namespace {

constexpr int kNorth = 0, kSouth = 1;  // items of a hemisphere choice

template <class Control>
Control* Add(TControl& panel, const char* name, int index, int width = 0) {
    auto* control = new Control;  // the panel's from now on
    control->DfmData.Name << name << index;
    control->DfmData.LeastWidth = width;
    control->Parent = &panel;
    return control;
}

// The kinds of projection name their parameters in English, and each in its way.
void Translate(DString& name) {
    constexpr auto kOwn = TIdiomaDefGPS::Mapas;
    // Several spellings lead to one text, as three of them do to "Latitude of origin". Only the
    // whole name in the same letter case matches; a name that isn't here stays as the projection
    // gave it.
    static constexpr std::pair<std::string_view, LanguageText> kTexts[] = {
        {"Lat Standard 1", kOwn(20930)},      // "First parallel"
        {"Lat Standard 2", kOwn(20931)},      // "Second parallel"
        {"Latitude of Origin", kOwn(20932)},  // "Latitude of origin"
        {"Origin Lat:", kOwn(20932)},         // "Latitude of origin"
        {"Lat Origin", kOwn(20932)},          // "Latitude of origin"
        {"Longitud of Origin", kOwn(20933)},  // "Longitude of origin"
        {"Origin Lon:", kOwn(20933)},         // "Longitude of origin"
        {"Lon Origin", kOwn(20933)},          // "Longitude of origin"
        {"False Easting", kOwn(20934)},       // "False easting"
        {"False Northing", kOwn(20935)},      // "False northing"
        {"Scale Factor", kOwn(20936)}};       // "Scale factor"
    for (const auto& [known, text] : kTexts)
        if (name.View() == known) return void(name = text.c_str());
}

bool IsWhole(const TParamProy& parameter) {
    return parameter.tipo == TParamProy::Integer || parameter.tipo == TParamProy::Character;
}

bool WithinLimits(const TParamProy& parameter, double value) {
    constexpr int kLowestLimit = -9998;  // below it there is none
    // One limit below -9998 switches off both. INT_MAX still bounds the value then, because Store
    // casts it to int. With limits 1 and 60, 60 passes and 61 doesn't; with -9999 as the lower
    // one, 61 passes too.
    if (parameter.minimo < kLowestLimit || parameter.maximo < kLowestLimit) return std::abs(value) < INT_MAX;
    return value >= parameter.minimo && value <= parameter.maximo;
}

void Store(const TParamProy& parameter, double value) {
    // The parameter holds pointers, so writing through it changes the projection that listed it.
    // Angles take the default branch together with the real numbers: both are doubles behind
    // valor.
    switch (parameter.tipo) {
        case TParamProy::Integer:
            *parameter.whole = static_cast<int>(value);
            break;
        case TParamProy::Character:
            *parameter.character = static_cast<char>(static_cast<int>(value));
            break;
        // The value is the index of the chosen item: 0, "N", stores true and 1, "S", stores false.
        case TParamProy::NorteSur:
            *parameter.norte = value == kNorth;
            break;
        default:
            *parameter.valor = value;
    }
}

}  // namespace

// Degrees have datum 0 whatever their preference says, so they are tested first. A negative
// preferred datum means that there is none, and callers then take one from the settings.
std::optional<int> OwnDatum(const TProyeccion& projection) {
    constexpr int kWgs84 = 0;
    if (projection.Get_Proyeccion() == PROY_LatLon) return kWgs84;
    if (projection.Datum_Preferido() >= 0) return projection.Datum_Preferido();
    return {};
}

void TFrame_Proyecciones::DeclareControls() {
    Find(ComboBoxProyecciones, "ComboBoxProyecciones");
    Find(ComboBoxDatums, "ComboBoxDatums");
    Find(PanelOpcionesProys, "PanelOpcionesProys");
    Find(BotUnidades, "BotUnidades");
    DeclareEventVCL(&TFrame_Proyecciones::ComboBoxProyeccionesChange,
                    "TFrame_Proyecciones::ComboBoxProyeccionesChange");
    DeclareEventVCL(&TFrame_Proyecciones::ComboBoxDatumsChange, "TFrame_Proyecciones::ComboBoxDatumsChange");
    DeclareEventVCL(&TFrame_Proyecciones::BotUnidadesClick, "TFrame_Proyecciones::BotUnidadesClick");
}

void TFrame_Proyecciones::Init(TProyeccion& projection, int datum, bool withUnits) {
    // Only the address is kept: the projection must live as long as the frame uses it.
    projection_ = &projection;
    ofImport_ = withUnits;
    DString error;
    // The remembered projection is taken only if it can be read and may be offered with this
    // `withUnits`; otherwise the empty one becomes UTM.
    if (projection.Es_NULL() && !(projection.Lee_IMP(Config->Coordenadas.Default_Projection, error) &&
                                  projection.Proyeccion_Publica(withUnits)))
        projection.Set_Proyeccion(PROY_UTM);
    FillProjections(withUnits);
    datum_ = datum < 0 ? OwnDatum(projection).value_or(Config->Coordenadas.Datum) : datum;
    // A datum that the projection brought along is no choice of the user, so that of the settings
    // is kept for later. With a preferred datum of 5 and 0 in the settings, passing 5 gives datum_
    // 5 and chosenDatum_ 0; passing 7 makes both 7.
    chosenDatum_ = datum_ == projection.Datum_Preferido() ? Config->Coordenadas.Datum : datum_;
    Datums->Rellena_Combo(ComboBoxDatums, datum_);
    Actu_Parametros();
    // keepsUnits is read here, so a dialog has to set it before it calls Init.
    BotUnidades->Visible = withUnits && keepsUnits;
    Actu_BotonUnits();
}

void TFrame_Proyecciones::FillProjections(bool withUnits) {
    const EProyeccion present = projection_->Get_Proyeccion();
    codes_.clear();
    ComboBoxProyecciones->Items->Clear();
    ComboBoxProyecciones->Items->BeginUpdate();
    for (int i = 0; i < ListaProyecciones->Numero(); i++) {
        const EProyeccion code = ListaProyecciones->GetEProyeccion(i);
        // The present projection is listed even when it isn't offered otherwise, or the list would
        // have nothing to select for it.
        if (!ListaProyecciones->Proyeccion_Publica(i, withUnits) && code != present) continue;
        // Left-out projections shift the items against ListaProyecciones: if its second one is
        // left out, item 1 is its third. Codes and items must therefore be added in pairs, as
        // Lee_Combo goes from item to code by position.
        codes_.push_back(code);
        ComboBoxProyecciones->Items->Add(ListaProyecciones->NomProyeccion(i));
    }
    ComboBoxProyecciones->Items->EndUpdate();
    if (const auto found = std::ranges::find(codes_, present); found != codes_.end())
        ComboBoxProyecciones->ItemIndex = static_cast<int>(found - codes_.begin());
}

void TFrame_Proyecciones::Set_Vertical(bool vertical) {
    DfmData.Layout = vertical ? loColumn : loRow;
    RequestLayout(*this);
}

void TFrame_Proyecciones::Actu_BotonUnits() {
    BotUnidades->Enabled = projection_->Get_Proyeccion() != PROY_LatLon;
}

void TFrame_Proyecciones::Set_Datum_Preferido() {
    // chosenDatum_ isn't overwritten by a preferred datum, so it returns afterwards. With 3
    // chosen, a projection that prefers 8 shows 8, and the next one without a preference shows 3
    // again.
    datum_ = projection_->Datum_Preferido() < 0 ? chosenDatum_ : projection_->Datum_Preferido();
    Datums->Rellena_Combo(ComboBoxDatums, datum_);
}

// ---- The parameters

void TFrame_Proyecciones::Borra_Paramentros() {
    // The editors point to controls that the panel owns, so they go before the panel deletes
    // those.
    editors_.clear();
    parameters_.Vacia();
    PanelOpcionesProys->Vacia_items_Del();
}

void TFrame_Proyecciones::Actu_Parametros() {
    Borra_Paramentros();
    projection_->GetParams(parameters_);
    // Names are translated before the editors are made, because MakeEditor uses them as captions.
    for (TParamProy& parameter : parameters_) Translate(parameter.nombre);
    PanelOpcionesProys->Visible = parameters_.Numero() > 0;
    for (int i = 0; i < parameters_.Numero(); i++) editors_.push_back(MakeEditor(parameters_[i], i));
    RequestLayout(*this);
}

TFrame_Proyecciones::Editor TFrame_Proyecciones::MakeEditor(const TParamProy& parameter, int index) {
    constexpr int kRealWidth = 121, kWholeWidth = 50;
    TControl& panel = *PanelOpcionesProys;
    Editor editor;
    if (parameter.tipo == TParamProy::Angulo) {
        editor.angle = new TFrame_Coordenada_Angular(&panel);
        editor.angle->DfmData.Name = DString("FrameCoords") << index;
        editor.angle->Activa(parameter.isLatitude, *parameter.valor, true, PROY_LatLon, parameter.nombre);
    } else if (parameter.tipo == TParamProy::NorteSur) {
        Add<TLabel>(panel, "LabelNS", index)->Caption = parameter.nombre;
        editor.hemisphere = Add<TComboBox>(panel, "ComboBoxNS", index, kWholeWidth);
        editor.hemisphere->Items->Add("N");
        editor.hemisphere->Items->Add("S");
        editor.hemisphere->ItemIndex = *parameter.norte ? kNorth : kSouth;
    } else if (IsWhole(parameter)) {
        Add<TLabel>(panel, "LabelInt8", index)->Caption = parameter.nombre;
        editor.number.Show(Add<TEdit>(panel, "EditInt8", index, kWholeWidth),
                           parameter.tipo == TParamProy::Integer ? *parameter.whole : *parameter.character,
                           0);
    } else {
        Add<TLabel>(panel, "LabelDouble", index)->Caption = parameter.nombre;
        // The field gets the exact value beside its text, which has only ten significant digits:
        // 0.99987654321987 is shown as 0.9998765432.
        editor.number.Show(Add<TEdit>(panel, "EditDouble", index, kRealWidth), *parameter.valor,
                           WithDecimalMark(DString().Dsprintf("%.10g", *parameter.valor)));
    }
    return editor;
}

bool TFrame_Proyecciones::ReadEditor(int index, double& value, DString& error, bool messages) {
    const TParamProy& parameter = parameters_[index];
    const Editor& editor = editors_[index];
    // The angle's frame tells its own errors, so `error` stays empty and Lee shows no second
    // message.
    if (editor.angle) return editor.angle->Lee(value, messages);
    if (editor.hemisphere) {
        value = editor.hemisphere->ItemIndex;
        return true;
    }
    const std::optional<double> typed = editor.number.Value();
    // Whole numbers lose their fraction before the limits are checked: with a maximum of 60, 60.9
    // is read as 60 and accepted. Real numbers have no limits checked at all.
    if (typed) value = IsWhole(parameter) ? std::trunc(*typed) : *typed;
    if (typed && (!IsWhole(parameter) || WithinLimits(parameter, value))) return true;
    DString name = parameter.nombre;
    name.Elimina_Umpersand();
    error = DString(PtrIdiomaDef->Mapas[20900]) << name;  // "Wrong value for "
    return messages && forms::Refuse(editor.number.Edit());
}

bool TFrame_Proyecciones::Lee_Parametros(DString& error, bool messages) {
    // All values are gathered first, so one unreadable field leaves every parameter of the
    // projection as it was.
    std::vector<double> values(editors_.size());
    for (int i = 0; i < parameters_.Numero(); i++)
        if (!ReadEditor(i, values[i], error, messages)) return false;
    // Who shares the projection may have given it another definition since the fields were made.
    TParamsProy present;
    projection_->GetParams(present);
    // Values are matched by position. If the projection now has more or fewer parameters than
    // there are fields, only those that both have are stored.
    for (int i = 0; i < std::min(present.Numero(), parameters_.Numero()); i++) {
        Store(present[i], values[i]);
        if (IsWhole(present[i]) && projection_->Get_Proyeccion() == PROY_UTM)
            Config->Coordenadas.Default_UTM_Zone = static_cast<int>(values[i]);
    }
    // Calculos works from the parameters just stored. They stay stored when it fails.
    if (projection_->Calculos()) return true;
    error = PtrIdiomaDef->Mapas[20901];  // "Error in the Projection calculations."
    return false;
}

bool TFrame_Proyecciones::Lee(int& datum, bool messages) {
    // The line between the datums gives a negative choice, and the last valid datum stays. `datum`
    // is set even when the parameters can't be read afterwards.
    if (const int chosen = Datums->Lee_Combo(ComboBoxDatums, messages); chosen >= 0) datum_ = chosen;
    datum = datum_;
    DString error, text;
    if (!Lee_Parametros(error, messages)) {
        if (messages && error.strlen()) forms::ShowError(error);
        return false;
    }
    // The degrees of a table say nothing of the next scan, which two of them don't turn.
    if (ofImport_ && projection_->Get_Proyeccion() == PROY_LatLon) return true;
    // A copy, so that the caller's projection keeps its offsets. The text written here is what
    // Init reads back for an empty projection.
    TProyeccion usual = *projection_;
    usual.ForgetOffsets();  // they and the units are the file's own
    usual.Guarda_IMP(text);
    Config->Coordenadas.Default_Projection = text;
    return true;
}

// ---- What the user changes

bool TFrame_Proyecciones::Lee_Combo() {
    const int chosen = ComboBoxProyecciones->ItemIndex;
    return chosen >= 0 && projection_->Set_Proyeccion(codes_[chosen]);
}

void TFrame_Proyecciones::ComboBoxProyeccionesChange(TvclObject*) {
    Lee_Combo();
    // The zone is set before the fields are rebuilt, so that they show it. onChange comes last and
    // finds projection, datum and fields in agreement.
    if (place.filled) projection_->SetZonaOptima(place.Centro());
    Set_Datum_Preferido();
    Actu_Parametros();
    Actu_BotonUnits();
    if (onChange) onChange();
}

void TFrame_Proyecciones::ComboBoxDatumsChange(TvclObject*) {
    // datum_ isn't touched here; Lee reads the list again. Only a real datum is remembered for the
    // projections without their own.
    if (const int datum = Datums->Lee_Combo(ComboBoxDatums, false); datum >= 0) chosenDatum_ = datum;
    if (onChange) onChange();
}

void TFrame_Proyecciones::BotUnidadesClick(TvclObject*) {
    TForm_Importar_Unidades_Offsets().Ejecuta(*projection_, withAltitudes);
}
