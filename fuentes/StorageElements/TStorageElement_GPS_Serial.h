#pragma once
#include "StorageElements/TStorageElementBase.h"
#include "devices/TProtocolo.h"

// A receiver on a port, or a Garmin unit that is mounted as a disk. Its folders are read from it when they
// are opened, and what is dropped on it is sent. Failures are told by the jobs (devices/TProtocolos.h).
class TStorageElement_GPS_Serial : public TStorageElementBase {
public:
    // "": the GPS of the settings
    TStorageElement_GPS_Serial(TListStorageElements& list, std::string volume);

    bool Connect(bool asksVersion = false);  // what the wait window says
    const std::string volume;
    bool AnsweredAs(const TStorageElement_GPS_Serial& disk) const;  // both are the same unit

    bool EsHardDrive() const override { return !volume.empty(); }
    void Nom__Elemento(DString& text) override {
        text = version_.name.strlen() ? version_.name : version_.version;
    }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    bool Aceptas_Drag(TElementoGPS& e, bool copy) override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;  // only as a copy
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;

private:
    class TManagerFilesMainSEser;
    class Job;

    std::vector<Property> Properties() const override;
    int Icon() const override;
    bool Send(TElementoGPS& e);
    bool SendFile(TElementoGPS& file, DString& error);  // or a folder's entry

    TDatosVersionGPS version_;
    std::array<bool, FolderCount> downloads_{}, sends_{};
    bool switchesOff_ = false;
};
