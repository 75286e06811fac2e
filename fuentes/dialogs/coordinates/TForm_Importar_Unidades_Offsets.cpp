/*
 * Shows a projection's units and offsets and writes the changed ones back after OK. The OK handler
 * reads the three offsets into a member, from which Ejecuta takes them; the units are read from
 * their lists only then.
 */
#include "dialogs/coordinates/TForm_Importar_Unidades_Offsets.h"

#include "geo/projections/TProyeccion.h"
#include "vcl/lists/Lists.h"

void TForm_Importar_Unidades_Offsets::DeclareControls() {
    Find(ComboBoxUnidadesXY, "ComboBoxUnidadesXY");
    Find(ComboBoxUnidadesZ, "ComboBoxUnidadesZ");
    Find(EditOffsetX, "EditOffsetX");
    Find(EditOffsetY, "EditOffsetY");
    Find(EditOffsetZ, "EditOffsetZ");
    DeclareEventVCL(&TForm_Importar_Unidades_Offsets::BotOkClick,
                    "TForm_Importar_Unidades_Offsets::BotOkClick");
}

bool TForm_Importar_Unidades_Offsets::Ejecuta(TProyeccion& projection, bool withAltitudes) {
    const TOffsetsProyeccion before = projection.Offsets();
    // A missing unit counts as metres, both on showing and on reading.
    const auto orMetres = [](TEnumUnidades unit) { return unit > UNI_None ? unit : UNI_Metre; };
    Unidades.Rellena_Combo(ComboBoxUnidadesXY, MAG_Distance, orMetres(before.xyUnit));
    Unidades.Rellena_Combo(ComboBoxUnidadesZ, MAG_Altitude, orMetres(before.zUnit));
    x_.Show(EditOffsetX, before.offsets.x);
    y_.Show(EditOffsetY, before.offsets.y);
    z_.Show(EditOffsetZ, before.offsets.z);
    // Hidden altitude fields are still filled and read, so their values return to the projection.
    for (const char* row : {"LabelUnidadesZ", "ComboBoxUnidadesZ", "LabelOffsetZ", "EditOffsetZ"})
        GetVCL_control<TControl>(row)->Visible = withAltitudes;

    if (!Ask()) return false;
    projection.Set_unidad_xy(orMetres(Unidades.Lee_Combo(ComboBoxUnidadesXY, MAG_Distance, false)));
    projection.Set_unidad_z(orMetres(Unidades.Lee_Combo(ComboBoxUnidadesZ, MAG_Altitude, false)));
    projection.Set_offsets(offsets_);
    return true;
}

void TForm_Importar_Unidades_Offsets::BotOkClick(TvclObject*) {
    // Reading stops at the first bad field. The offsets may then be half new, but Ejecuta uses
    // them only after all three were read.
    if (x_.Read(offsets_.x) && y_.Read(offsets_.y) && z_.Read(offsets_.z)) Finish();
}
