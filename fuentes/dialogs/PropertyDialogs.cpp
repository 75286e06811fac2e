/*
 * Supplies the dialogs that edit a property too rich for a plain text field: fonts, positions,
 * projections, addresses and the height colours. RegisterDialogs enters them in the property
 * editor's table by magnitude, and sets two choosers of TElemsIO. The editing functions share one
 * contract: they get the element, the field and its value, change the value or the object it
 * points to, and answer true only when there is something new to write.
 */
#include "dialogs/PropertyDialogs.h"

#include <wx/fontdlg.h>

#include "dialogs/TForm_Show_Frame.h"
#include "dialogs/choosers/TForm_Seleccion_Campos.h"
#include "dialogs/coordinates/TForm_Dialog_Coords.h"
#include "dialogs/coordinates/TForm_Proyeccion.h"
#include "dialogs/coordinates/TFrame_Coordenada_Angular.h"
#include "dialogs/coordinates/TFrame_Coordenadas.h"
#include "dialogs/coordinates/TFrame_Proyecciones.h"
#include "dialogs/search/TFrame_GeoCodes.h"
#include "elements/TElementoGPS.h"
#include "elements/colours/TColorVariableHipsometrico.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/TElemsIO.h"
#include "frames/properties/ElementEditing.h"
#include "frames/properties/TFrame_Edit_Color_Variable.h"
#include "frames/properties/TPropertyEditorZKV.h"
#include "geocoding/TGeoCode.h"
#include "settings/TConfig.h"
#include "vcl/controls/Buttons.h"
#include "view/TVisor_VarnoGPS.h"

// Changes the field's own record: what it is for stays the same.
static bool ChooseFont(TElementoGPS&, TEnumCampo field, TValCampo& val) {
    constexpr int kBold = 33;
    // Static because val.objeto still points to it after the return. The next call for such a
    // waypoint overwrites it.
    static TFontIG firstOwn;  // of a waypoint that has none yet, which copies it
    if (!val.objeto && field != CAMPO_WaypointFont) return false;
    if (!val.objeto) val.objeto = &(firstOwn = Config->Balizas.Fuente.f2());
    auto* letter = static_cast<TFontIG*>(val.objeto);
    // Heights become points at 3/4, rounded, and at least 1 for a height of 0. A height of -16
    // gives (48 + 2) / 4 = 12 points; on the way back (48 + 1) / 3 = 16, so an unchanged choice
    // keeps its size.
    wxFontInfo info(std::max(1, (std::abs(letter->lfHeight) * 3 + 2) / 4));
    info.FaceName(letter->GetName()).Bold(letter->lfWeight > 0);
    wxFontData data;
    data.SetInitialFont(wxFont(info));
    wxFontDialog dialog(wxGetActiveWindow(), data);
    if (dialog.ShowModal() != wxID_OK) return false;

    const wxFont chosen = dialog.GetFontData().GetChosenFont();
    TFontIG font = *letter;
    // The sign of the old height is kept apart, since the dialog knows only positive sizes.
    const int height = (chosen.GetPointSize() * 4 + 1) / 3;
    font.Create(DString(chosen.GetFaceName()), letter->lfHeight > 0 ? height : -height, letter->created_scale,
                false, letter->factor);
    // Reduced to two weights, bold or 0, which matches the test `lfWeight > 0` that fills the
    // dialog.
    font.lfWeight = chosen.GetWeight() > wxFONTWEIGHT_MEDIUM ? kBold : 0;
    *letter = font;
    val.texto = font.GetName();
    if (field == CAMPO_WaypointFont) val.objeto = &(firstOwn = font);  // each of several copies it
    return true;
}

static DString FieldName(TEnumCampo field) {
    constexpr int kShortName = 1;
    DString name;
    Nombre_Campo(field, name, kShortName);
    return name;
}

// Of several elements that stand at several places none is proposed: all of them come to the one that is
// chosen.
static bool ChoosePosition(TElementoGPS& element, TEnumCampo field, TValCampo& value) {
    auto* point = static_cast<TPuntoCoord*>(value.objeto);
    if (!point) return false;
    // A copy, so that a cancelled dialog leaves the element's point alone.
    TPuntoCoord chosen = *point;
    if (element.Tipo() == OBJ_Multiple && !value.texto.strlen()) {
        chosen.lat = TPuntoCoord().lat;
        chosen.alt = TFrame_Coordenadas::kNoAltitude;
    }
    if (!Ejecuta_TDialogUTM(chosen, FieldName(field), false, false, false, -1, nullptr, nullptr, OpenData()))
        return false;
    // Accepting without a change counts as a cancel. The altitude is compared by itself, so that a
    // new altitude alone is still written.
    if (chosen == *point && chosen.alt == point->alt) return false;
    *point = chosen;
    return true;
}

// One coordinate, in the system that the element tells.
static bool ChooseCoordinate(TElementoGPS& element, TEnumCampo field, TValCampo& value) {
    TValCampo told;
    // Without a projection from the element, the coordinate is edited as latitude or longitude.
    const bool projected = element.Magnitud_Campo(field) == MAG_ProjectedCoordinate &&
                           element.Retorna_Val_Campo_Global1(CAMPO_CoordProjection, told, false, false);
    TForm_Show_Frame dialog;
    auto* frame = new TFrame_Coordenada_Angular(&dialog);  // the dialog's
    const bool latitude = field == CAMPO_CoordY || field == CAMPO_CoordLatitude;
    frame->Activa(latitude, value.valor, true, projected ? EProyeccion(told.AsInteger()) : PROY_LatLon);
    std::optional<TPuntoGrados> pasted;
    // A pasted position brings both coordinates though the frame shows one. It is kept whole in
    // `pasted`, and the frame shows the half that belongs to this field.
    if (!projected)
        frame->onPosition = [&](const TPuntoGrados& position) {
            pasted = position;
            frame->Activa(latitude, latitude ? position.y : position.x, true, PROY_LatLon);
        };
    dialog.Caption = FieldName(field);
    dialog.canAccept = [&] { return frame->Lee(value.valor, true); };
    if (dialog.ShowModalFrame(frame, true) != ANSWER_Ok) return false;
    value.texto = "";  // the former value's, which would count before the number
    // Without a paste the number in value.valor is enough. After one, the accepted number replaces
    // its half, as the user may have edited it since, and both travel as text, latitude first:
    // "41.500000000, 2.250000000".
    if (!pasted) return true;
    (latitude ? pasted->y : pasted->x) = value.valor;
    value.texto.Dsprintf("%.9f, %.9f", pasted->y, pasted->x);
    return true;
}

static bool ChooseProjection(TElementoGPS& element, TEnumCampo, TValCampo& value) {
    auto* projection = static_cast<TProyeccion*>(value.objeto);
    TRectCoord place;
    element.Incre_Extremos(place);
    // Without a projection object the answer is false, and no dialog opens.
    return projection && TForm_Proyeccion().Ejecuta(*projection, &DatumExport, place);
}

static bool ChooseAddress(TElementoGPS&, TEnumCampo, TValCampo& value) {
    auto* address = static_cast<TGeoCode*>(value.objeto);
    TGeoCode chosen;
    // The address is replaced only by a choice that has a position; until then the old one stays
    // whole.
    if (!address || !TFrame_GeoCodes::Ejecuta(OpenData(), chosen) || !chosen.position.Rellenado())
        return false;
    (*address = chosen).A_StrTot(value.texto);
    return true;
}

// The scale stores itself, and the map follows each change: there is no value to write.
static bool EditHeightColours(TElementoGPS&, TEnumCampo field, TValCampo&) {
    TForm_Show_Frame dialog;
    auto* frame = new TFrame_Edit_Color_Variable(&dialog);  // the dialog's
    frame->Init(colores_hipsometricos);
    // Runs while the dialog is still open. Without a main view nothing is stored here.
    frame->onChange = [] {
        if (TVisor_VarnoGPS* view = MainView())
            view->Config_SetValorStr("Colores", "Hypsometric_Colors",
                                     Config->Colores.Hypsometric_Colors.d_str());
    };
    dialog.Caption = FieldName(field);
    // Changes have already been applied as they were made, so there is nothing left to cancel.
    dialog.GetVCL_control<TButton>("BotCancel")->Visible = false;
    dialog.canAccept = [frame] { return frame->EndEdit(); };
    dialog.ShowModalFrame(frame, true);
    return false;
}

// Must run before a property of these magnitudes is edited. Entering a magnitude again replaces
// its dialog.
void RegisterDialogs() {
    auto& dialogs = TPropertyEditorZKV::Dialogs;
    dialogs[MAG_Font] = ChooseFont;
    dialogs[MAG_Coordinate] = ChoosePosition;
    // Both magnitudes share one function, which asks the element for the field's magnitude to tell
    // them apart.
    dialogs[MAG_AngleCoordinate] = dialogs[MAG_ProjectedCoordinate] = ChooseCoordinate;
    dialogs[MAG_Projection] = ChooseProjection;
    dialogs[MAG_Address] = ChooseAddress;
    dialogs[MAG_ColourScale] = EditHeightColours;
    TElemsIO::ChooseFields = [](TCampos& chosen, const TCampos& offered) {
        return TForm_Seleccion_Campos().Ejecuta(chosen, offered, true, false);
    };
    TElemsIO::ChooseProjection = [](const TStringNomFitx& file, const TRectCoord& place,
                                    TProyeccion& projection, int& datum) {
        TForm_Proyeccion form;
        // Set before the form runs; it is false for SHP files alone.
        form.Frame_Proyecciones->keepsUnits = !file.es_extension("SHP");
        return form.Ejecuta(projection, &datum, place);
    };
}
