/*
 * Asks for up to five numbers and writes them into the caller's variables after OK. Ejecuta ties
 * each variable to its edit and labels in a table that runs parallel to fields_, and fills and
 * reads both by index. BotOkClick lets the dialog close when every field can be read.
 */
#include "dialogs/tracks/TForm_Offset_Track.h"

#include "base/TTemps.h"
#include "geo/math/Vector2D.h"
#include "vcl/controls/TextControls.h"

void TForm_Offset_Track::DeclareControls() {
    Find(EditX, "EditX");
    Find(EditY, "EditY");
    Find(EditAlt, "EditAlt");
    Find(EditAltBaro, "EditAltBaro");
    Find(EditTemps, "EditTemps");
    DeclareEventVCL(&TForm_Offset_Track::BotOkClick, "TForm_Offset_Track::BotOkClick");
}

bool TForm_Offset_Track::Ejecuta(vector2D& xy, double& altitude, double& barometric, TDifTemps& time,
                                 const char* title, bool askAltitude, bool askBarometric, bool askTime,
                                 bool fromGiven) {
    // The values are references, so reading a field at the end changes the caller's variable.
    // There must be as many rows as fields_ has elements.
    const struct {
        double& value;
        bool asked;
        const char* label;
        TEdit* edit;
        const char* unit;
    } rows[] = {{xy.x, true, "LabelX", EditX, "Labelmx"},
                {xy.y, true, "LabelY", EditY, "Labelmy"},
                {altitude, askAltitude, "LabelAltura", EditAlt, "Labelmz"},
                {barometric, askBarometric, "LabelAlturaBaro", EditAltBaro, "Labelmbaro"},
                {time.segs, askTime, "LabelTemps", EditTemps, "Labels"}};
    Caption = title;
    for (size_t i = 0; i < fields_.size(); i++) {
        const auto& row = rows[i];
        // Rows that aren't asked for are only hidden: they are filled here and read below like the
        // rest.
        fields_[i].Show(row.edit, fromGiven ? row.value : 0, fromGiven ? 1 : 0);
        GetVCL_control<TLabel>(row.label)->Visible = row.edit->Visible =
            GetVCL_control<TLabel>(row.unit)->Visible = row.asked;
    }
    if (!Ask()) return false;
    for (size_t i = 0; i < fields_.size(); i++) fields_[i].Read(rows[i].value);
    return true;
}

void TForm_Offset_Track::BotOkClick(TvclObject*) {
    double value = 0;
    // Stops at the first field that fails. `value` is thrown away, as Ejecuta reads the fields
    // again once Ask has returned.
    if (std::ranges::all_of(fields_,
                            [&](const forms::NumberField& field) { return field.ReadFilled(value); }))
        Finish();
}
