#pragma once
#include "elements/TElementoGPS.h"
#include "online/remote/DownloadRemoteData.h"
#include "online/remote/RemotePicture.h"

// A line of a service's list in the data tree. Its name is any text, and no file's.
class TListElement : public TElementoGPS {
public:
    TListElement(TElementoGPS* parent, const RemoteEntry& entry, TTipoObjetoGPS type = OBJ_ListElement);

    const RemoteEntry entry;

    void Nom__Elemento(DString& text) override { text = nombre; }
    bool GetTitulo(DString& text) override;
    bool TieneHijos() const override { return entry.kind == RemoteEntry::Folder; }
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override { return &e == this; }

    bool Retorna_Descripcion_Listas(DString& text) override;
    bool Pinta_Descripcion_Listas(IDC& idc, const TRectIG& r) override;
    double GetHeightOnTreeView() override;

protected:
    // Places in the tree's strip of icons.
    enum Icon {
        ICON_Folder = 9,
        ICON_Map = 13,
        ICON_Notification = 19,
        ICON_Plain = 35,
        ICON_Item = 54,
        ICON_File = 55,
        ICON_Track = 56,
        ICON_Waypoints = 57,
        ICON_Route = 58,
        ICON_Workspace = 59,
        ICON_RemoteData = 60,
        ICON_Elevations = 61,
        ICON_OpenFolder = 63,
    };
    virtual Icon StockIcon() const;                           // while it has none of its own
    virtual DString DescriptionFields() const { return {}; }  // shown below its name: "153,124"

    static constexpr int kTextValue = 2;                                 // as TValCampo::tipo
    static constexpr auto kMenuOfPage = EFlagsContextMenuElemGPS(0x40);  // of a list that fills the window
    RemotePicture icon_;

private:
    TCampos FilledFields();
};

// What the service has to say with a list; its title is its name.
class TRemoteNotification : public TListElement {
public:
    enum TRemoteNotificationType { Error, Warning, Information };

    TRemoteNotification(TElementoGPS* parent, const RemoteEntry& entry);
    TRemoteNotificationType Type() const;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    void Obten_Campos_Props(TCampos& fields) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;

protected:
    Icon StockIcon() const override { return ICON_Notification; }
    DString DescriptionFields() const override;
    virtual DString Description() const { return entry.description; }
};
