#include "online/remote/TListElement.h"

#include "commands/Commands.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"

TListElement::TListElement(TElementoGPS* parent, const RemoteEntry& listed, TTipoObjetoGPS type)
    : TElementoGPS(type, parent), entry(listed) {
    nombre = listed.name;
}

bool TListElement::GetTitulo(DString& text) {
    Nom__Elemento(text);
    return true;
}

TListElement::Icon TListElement::StockIcon() const {
    if (entry.kind == RemoteEntry::Folder) return bits.expandido ? ICON_OpenFolder : ICON_Folder;
    return entry.kind == RemoteEntry::Item ? ICON_Item : ICON_Plain;
}

TDibIG* TListElement::GetIcon(int& index, TStringNomFitx& file) {
    file = "";
    TDibIG* const own = icon_.Get();
    if (!own) index = StockIcon();
    return own;
}

TCampos TListElement::FilledFields() {
    TCampos listed, filled;
    listed << DescriptionFields();
    for (const TDatosCampo& field : listed) {
        TValCampo value;
        TParamsRetValCampo inList{.lists = true};
        if (Retorna_Val_Campo_Global2(field.campo, value, inList) && value.texto.strlen())
            filled.Anyade(field.campo);
    }
    return filled;
}

bool TListElement::Retorna_Descripcion_Listas(DString& text) {
    Obten_String_Campos(text, FilledFields(), true);
    return true;
}

bool TListElement::Pinta_Descripcion_Listas(IDC& idc, const TRectIG& r) {
    Pinta_Lista_Campos(idc, r, FilledFields());
    return true;
}

double TListElement::GetHeightOnTreeView() {
    constexpr double kRowsWithDescription = 2.6;
    return FilledFields().Numero() ? kRowsWithDescription : 1;
}

TRemoteNotification::TRemoteNotification(TElementoGPS* parent, const RemoteEntry& listed)
    : TListElement(parent, listed, OBJ_Remote) {}

TRemoteNotification::TRemoteNotificationType TRemoteNotification::Type() const {
    return !entry.level.Strcmpi("ERROR") ? Error : !entry.level.Strcmpi("WARNING") ? Warning : Information;
}

DString TRemoteNotification::DescriptionFields() const { return DString() << int(CAMPO_MapDescription); }

// The list has room for its first words only.
void TRemoteNotification::Obten_Campos_Props(TCampos& fields) { fields.Anyade(CAMPO_MapDescription); }

int TRemoteNotification::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    menu.Anyade_Comanda(CMD_Properties, true);
    return menu.Numero();
}

bool TRemoteNotification::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo&) {
    if (field != CAMPO_MapDescription) return false;
    value.tipo = kTextValue;
    value.texto = Description();
    return true;
}
