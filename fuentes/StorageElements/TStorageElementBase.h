#pragma once
#include <array>
#include <functional>

#include "StorageElements/DeviceFiles.h"
#include "elements/TElementoGPS.h"

class TIndiceMapas;
class TListStorageElements;
class TManagerFilesMain;
class TMonitorProc;

// A place where the user's data lie outside the document: a unit, a card, a phone, a receiver, or the
// computer's own folders. In the tree it shows its maps and its folders of tracks, waypoints and routes. Main
// thread only.
class TStorageElementBase : public TElementoGPS {
public:
    explicit TStorageElementBase(TListStorageElements& list);
    ~TStorageElementBase() override;

    virtual const DeviceIdentity& Identity() const { return identity_; }
    DString syncStatus;
    void Set_Sync_Status(const char* text);  // behind the present time
    void ClearScan();                        // its folders are read again when next shown

    // Where files of that kind are copied to, after SelectDriveDevice; and where the program's own go.
    virtual bool GetPathDestino(TTipoObjetoGPS, TStringNomFitx&) { return false; }
    virtual bool GetPathProgram(TTipoObjetoGPS, TStringNomFitx&) { return false; }
    virtual bool SelectDriveDevice(TTipoObjetoGPS) { return true; }  // false: the user has cancelled
    virtual bool EsHardDrive() const { return false; }               // it goes with its volume

    bool IsFile() const override { return true; }
    bool PermisoBorrarArchivo() override { return false; }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    bool TieneHijos() const override { return true; }
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    bool Aceptas_Drag(TElementoGPS&, bool copy) override { return copy; }
    void Cambia_Datums_Todo(int from, int to) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo&) override;

protected:
    struct Property {
        const char* key;  // behind "DruvelSE::"
        const char* title;
        DString value;
        bool isPath = false;
    };
    virtual std::vector<Property> Properties() const { return {}; }
    virtual int Icon() const;
    enum Folder { Tracks, Waypoints, Routes, FolderCount };
    static constexpr TTipoObjetoGPS kKinds[] = {OBJ_Track, OBJ_WaypointFile, OBJ_Route};
    static void NameFolder(TManagerFilesMain& node, int folder);  // in the user's language
    void SetFolders(int folder, const DString& list);

    TListStorageElements& list_;
    DeviceIdentity identity_;
    std::unique_ptr<TIndiceMapas> mapIndex_;
    std::array<std::unique_ptr<TManagerFilesMain>, FolderCount> folders_;
};

// A line of the tree that only tells something.
class TMessageElemGPS : public TElementoGPS {
public:
    explicit TMessageElemGPS(TElementoGPS* parent) : TElementoGPS(OBJ_Other, parent) {}
    void Nom__Elemento(DString& text) override { text = nombre; }
};

// As what an element is copied: a folder's entry as what its file holds, speed cameras as such.
TTipoObjetoGPS KindForCopy(const TElementoGPS& e);
bool IsMapKind(TTipoObjetoGPS kind);

// ---- With the user, under the program's name
int TellUser(const char* text, int flags);
bool UserAgrees(const char* question);                                          // only Yes counts
bool MayReplace(const DevicePath& file);                                        // asks when it exists
DString Filled(const char* format, std::initializer_list<std::string> values);  // each "%s" in turn
// Behind the wait window.
bool RunDeviceJob(const char* text, DString& error, std::function<bool(DString& error, TMonitorProc*)> job);
