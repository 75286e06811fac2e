/*
 * Lets the user choose fields in an embedded frame and hands the choice back on OK. Settings hold
 * their fields as text, so EditText turns the text into a TCampos, runs the dialog on it and
 * writes the new text. The methods for the single settings differ in what they offer and in
 * whether the choice may be empty.
 */
#include "dialogs/choosers/TForm_Seleccion_Campos.h"

#include "dialogs/choosers/TFrame_Seleccion_Campos.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "settings/TConfig.h"

namespace {

// Turns a method that fills a TCampos into a value that can be passed on directly.
TCampos Offered(void (TCampos::*fill)()) {
    TCampos fields;
    (fields.*fill)();
    return fields;
}

}  // namespace

void TForm_Seleccion_Campos::DeclareControls() {
    DeclareEventVCL(&TForm_Seleccion_Campos::BotOkClick, "TForm_Seleccion_Campos::BotOkClick");
    Embed(frame, "Frame_Seleccion_Campos1");
}

void TForm_Seleccion_Campos::BotOkClick(TvclObject*) {
    // The dialog stays open when Lee refuses the choice; otherwise Lee has already written it into
    // the caller's fields.
    if (frame->Lee()) Finish();
}

bool TForm_Seleccion_Campos::Ejecuta(TCampos& chosen, const TCampos& offered, bool refuseEmpty,
                                     bool allowEmpty) {
    frame->Activa(chosen, offered, refuseEmpty, allowEmpty);
    return Ask();
}

bool TForm_Seleccion_Campos::EditText(DString& text, const TCampos& offered, bool allowEmpty) {
    TCampos chosen;
    chosen << text;
    if (!Ejecuta(chosen, offered, true, allowEmpty)) return false;
    // The text is emptied first so that nothing of the old choice remains in it.
    chosen >> (text = "");
    return true;
}

bool TForm_Seleccion_Campos::EditSetting(TstringConfig& setting, const TCampos& offered, bool allowEmpty) {
    DString text = setting.d_str();
    // The setting is assigned only after OK; the comma makes the answer true whatever the
    // assignment yields.
    return EditText(text, offered, allowEmpty) && (setting = text, true);
}

bool TForm_Seleccion_Campos::EditBar(TstringConfig& setting, const TCampos& offered) {
    DString text = setting.d_str();
    TCampos stored;
    stored << text;
    // A bar without fields opens with the ground speed as its choice. That changes the copy alone,
    // so cancelling leaves the setting as it was.
    if (!stored.Numero()) text.itoa(CAMPO_GroundSpeed);
    // Unlike the hints, a bar must keep at least one field.
    return EditText(text, offered, false) && (setting = text, true);
}

bool TForm_Seleccion_Campos::Ejecuta_Barra_Status1() {
    return EditBar(Config->Campos.BarraStatus, Offered(&TCampos::Set_Campos_Disponibles_Barra));
}

bool TForm_Seleccion_Campos::Ejecuta_Barra_MovingMap() {
    constexpr int kBasicAndOthers = 3;
    TCampos offered;
    offered.Set_Campos_Disponibles_MovingMap(kBasicAndOthers);
    return EditBar(Config->TiempoReal.Campos_Status_MovingMap2, offered);
}

bool TForm_Seleccion_Campos::Ejecuta_Hint_Vuelos() {
    return EditSetting(Config->Campos.Campos_Hint_Track,
                       Offered(&TCampos::Set_Campos_Disponibles_HintPuntTracks), true);
}

bool TForm_Seleccion_Campos::Ejecuta_Hint_Mapas() {
    return EditSetting(Config->Campos.Campos_Hint_Mapa, Offered(&TCampos::Set_Campos_Disponibles_Hint_Mapas),
                       true);
}

bool TForm_Seleccion_Campos::Ejecuta_Generico(const TstringConfig& offered, TstringConfigRtng& chosen) {
    TCampos fields;
    fields << offered.d_str();
    DString text = chosen.d_str();
    return EditText(text, fields, true) && (chosen = text, true);
}
