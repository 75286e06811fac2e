#include "dialogs/PropertyDialogs.h"

#include <wx/fontdlg.h>

#include "frames/properties/TPropertyEditorZKV.h"

// Changes the field's own record: what it is for stays the same.
static bool Elige_Letra(TElementoGPS&, TEnumCampo, TValCampo& val) {
    constexpr int negrita = 33;
    auto* letra = static_cast<TFontIG*>(val.objeto);
    if (!letra) return false;
    wxFontInfo info(std::max(1, (std::abs(letra->lfHeight) * 3 + 2) / 4));
    info.FaceName(letra->GetName()).Bold(letra->lfWeight > 0);
    wxFontData datos;
    datos.SetInitialFont(wxFont(info));
    wxFontDialog dialogo(wxGetActiveWindow(), datos);
    if (dialogo.ShowModal() != wxID_OK) return false;

    const wxFont elegida = dialogo.GetFontData().GetChosenFont();
    TFontIG nueva = *letra;
    const int alto = (elegida.GetPointSize() * 4 + 1) / 3;
    nueva.Create(DString(elegida.GetFaceName()), letra->lfHeight > 0 ? alto : -alto, letra->created_scale,
                 false, letra->factor);
    nueva.lfWeight = elegida.GetWeight() > wxFONTWEIGHT_MEDIUM ? negrita : 0;
    *letra = nueva;
    val.texto = nueva.GetName();
    return true;
}

void Registra_Dialogos() { TPropertyEditorZKV::Dialogos[MAG_Tipo_Letra] = Elige_Letra; }
