/*
 * Lists changed elements with check boxes and takes those that the user unchecks out of the
 * caller's list. No unchecks every line and then finishes the dialog, so that Ejecuta handles it
 * like any other answer.
 */
#include "dialogs/TForm_Guardar_Todo.h"

#include "elements/TElementoGPS.h"
#include "vcl/controls/Buttons.h"

void TForm_Guardar_Todo::DeclareControls() {
    Find(CheckListBoxArchivos, "CheckListBoxArchivos");
    Find(BotNo, "BotNo");
    DeclareEventVCL(&TForm_Guardar_Todo::BotNoClick, "TForm_Guardar_Todo::BotNoClick");
}

bool TForm_Guardar_Todo::Ejecuta(VectorP<TElementoGPS>& modified, bool showNo) {
    BotNo->Visible = showNo;
    std::vector<int> listed;  // the place in `modified` of each line
    TwxvclItemsA& lines = *CheckListBoxArchivos->Items;
    lines.Clear();
    lines.BeginUpdate();
    for (int i = 0; i < modified.Numero(); i++) {
        // A new element is listed even if it is marked for saving by itself.
        if (!modified.Existe(i) || (modified[i].bits.autoguardar && !modified[i].bits.nuevo)) continue;
        listed.push_back(i);
        lines.Add(modified[i].nombre.nom_fitx_ext());
    }
    lines.EndUpdate();
    for (int line = 0; line < lines.GetCount(); line++) CheckListBoxArchivos->Checked[line] = true;

    if (!Ask()) return false;
    // Backwards, so that places still to come stay right: with 0, 2 and 5 listed, taking out 5
    // doesn't move 2 or 0.
    for (int line = lines.GetCount() - 1; line >= 0; line--)
        if (!CheckListBoxArchivos->Checked[line]) modified.Eliminado_Objeto(listed[line]);
    return true;
}

void TForm_Guardar_Todo::BotNoClick(TvclObject*) {
    for (int line = 0; line < CheckListBoxArchivos->Items->GetCount(); line++)
        CheckListBoxArchivos->Checked[line] = false;
    Finish();
}
