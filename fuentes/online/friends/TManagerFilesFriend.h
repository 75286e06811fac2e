#pragma once
#include "document/folders/TManagerFilesMain.h"

class TFriend;

// The files that a friend shares, or the user himself, who can drop more onto it. The service is asked for
// the list when it is opened, and again once their number has changed.
class TManagerFilesFriend : public TManagerFilesMain {
public:
    explicit TManagerFilesFriend(TFriend& owner);

    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool CanDoObtenHijos_Adv_Delayed() override { return false; }  // it asks on the main thread
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    bool SetMenuPopup2(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index,
                       TManagerFiles& node) override;

private:
    bool IsOwn() const;

    TFriend& friend_;
    int listed_ = 0;  // how many files the last list had
    bool asking_ = false, failed_ = false;
};
