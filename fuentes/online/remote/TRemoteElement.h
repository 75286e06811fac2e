#pragma once
#include <map>

#include "elements/lifetime/RefElemento.h"
#include "geo/positions/TPuntoCoord.h"
#include "online/remote/TListElement.h"

class RemoteBranch;

// An item of a provider: a track, map or other file with its details. Its tick downloads and opens it.
class TRemoteElement : public TListElement {
public:
    TRemoteElement(RemoteBranch& parent, const RemoteEntry& entry);

    RefElemento loaded;  // what its tick has opened

    void GetExtraData(bool inList);  // its details, once; `inList`: only when that costs no request

    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    // for the client
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    void Obten_Campos_Props(TCampos& fields) override;
    TPuntoCoord* CoordPtr(int) override { return position_.Rellenado() ? &position_ : nullptr; }
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;

    bool Visible_Modificable() override { return true; }
    void Visible_Modificado() override;
    bool IsLoadChecked() const override { return bool(loaded); }
    bool IsVisible() override { return IsLoadChecked(); }
    bool Load() override;
    bool UnLoad() override;
    void DesvinculaLink(TElementoGPS*) override { loaded = {}; }

protected:
    Icon StockIcon() const override;
    DString DescriptionFields() const override;

private:
    DString Text(TEnumCampo field) const;
    TDibIG* Picture(TEnumCampo field) const;

    RemoteBranch& branch_;
    bool detailsObtained_ = false;
    std::map<TEnumCampo, DString> texts_;
    std::map<TEnumCampo, RemotePicture> pictures_;
    TPuntoCoord position_;
    long long size_ = -1;  // bytes
    int circular_ = -1;    // unknown
};
