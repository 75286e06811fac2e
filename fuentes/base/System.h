#pragma once
#include <cstdint>
#include <functional>
#include <memory>

#include "base/DString.h"
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

// What the program asks of the desktop and the machine, and stored callbacks.
// Folders come without a final "/".

class IDC;
struct TRectIG;
class TFuncEvent;

// What a callback gets: the event's object and the caller's pointer. It may leave an error text.
struct TParamsFuncEvent {
    void* Object = nullptr;
    void* Param = nullptr;
    DString Error;
    TFuncEvent* Evento = nullptr;
};

// A callback kept with its data, and the next one of a chain. A copy copies the chain
// too, but not `DeletesItself`. An event without a function does nothing.
class TFuncEvent {
public:
    void (*Func)(TParamsFuncEvent&) = nullptr;
    void* Object = nullptr;
    intptr_t Data1 = 0, Data2 = 0;
    TFuncEvent* Siguiente = nullptr;  // owned
    intptr_t Data3 = 0;
    bool DeletesItself = false;  // deletes itself after its call: only for events made with new

    TFuncEvent() = default;
    TFuncEvent(const TFuncEvent& o);
    TFuncEvent& operator=(const TFuncEvent& o);
    ~TFuncEvent();

    void operator()(void* p);
    void DoFunc(void* p, DString& error);
    // takes over a copy of o's next event, or drops its own when o has none
    void SetNext(const TFuncEvent& o);
};

// In vcl/
void Clipboard_SetTextBuf(const DString& t);
void Clipboard_GetTextBuf(DString& t);  // leaves t when the clipboard holds no text
int MessageBoxA(void* parent, const char* t, const char* title, int flags);

// Opens a new message with the file attached. `failure` is called, on a thread of its own, when no mail
// program takes it.
void Mac_SendMail(const char* file, std::function<void()> failure = {});
void Mac_SendMailFull(const char* file, const char* to, const char* subject, const char* body,
                      std::function<void()> failure = {});
// Opens a file or address. False when arg is empty; with `wait`, also when no program opens it.
bool Mac_ExecuteTask(const char* program, const char* arg, bool wait);
// Set once, at the program's start. Called with the file or address that no program opens, on a thread of its
// own, unless the caller waits.
extern std::function<void(const DString&)> TellNotOpened;

void Mac_GetPathDesktop(DString& t);
void Mac_GetPathDocs(DString& t);
DString Mac_GetPathExe();
// appends the folders that hold fonts and shared data
void Mac_GetAllPathsLibrary(VectorS<TStringNomFitx>& v);
TStringNomFitx FontFile(const char* family);  // the system's regular font of that family; "": none
void Mac_GetOSDisplayString(DString& t);      // appends the system's name and version
DString DesktopLanguage();                    // "es"
// 20 capitals and digits of this machine; false with a fixed text when unknown
bool iPhoneMac_MachineId(DString& t);

// The folders that the program works with, for `TStringNomFitx::SetFolders`. They need not exist yet.
// `name` is the program's own folder among the user's data.
struct SystemFolders {
    DString program, datos, appdata, docs, cache, temp;
};
SystemFolders GetSystemFolders(const char* name = "VarnoGPS");

// Cards, sticks and discs that the desktop mounted, by name. The folders named in the
// environment's VARNOGPS_VOLUMES (joined by ":") hold further ones, one a sub-folder.
struct MountedVolume {
    DString nombre;
    TStringNomFitx raiz;  // with its final "/"
};
void ListMountedVolumes(VectorS<MountedVolume>& v);
// Tells from now on, on a thread of its own, what is mounted (1) and unmounted (0), by name. Null: no longer.
void WatchVolumes(std::function<void(int what, const char* volume)> tell);
TStringNomFitx MountPointOf(const char* name);  // "/Volumes/NAME/" when it isn't mounted
DString VolumeOfPath(const char* path);  // the volume that a path lies on; "" for the machine's own disc
bool IsPermanentDisk(const char* path);  // neither removable, nor in memory, nor over the network

void Mac_RevealInFinder(const char* path);  // shows the file in the desktop's file browser
void AddRecentDocument(const char* path);   // to those that the desktop offers to open again

// Plays a WAV file in the background at a volume of 0 to 100. False, and nothing happens, while
// another sound plays, or when there is no such file. The list is played one after the other.
bool iPhone_PlaySound(const TStringNomFitx& file, int volume);
bool iPhone_PlaySounds(const VectorS<TStringNomFitx>& files, int volume);

struct TBaterias {
    // On external power; charge 0 to 100, -1 without a battery; 0 unknown, 1 discharging, 2 charging, 3 full.
    static bool GetStatus(bool& external, int& percentage, int& state);
};

struct TGestorRAM {
    static double Limit;  // bytes that the settings allow, 0: the machine's memory
    static bool HayMemoriaTotal(double bytes);
};

// No joystick is supported: both answer false.
struct TJoystickVarno {
    bool Init() { return false; }
    bool GetStateEx(double&, double&, double&, double&, double&, double&, unsigned&, unsigned&) {
        return false;
    }
    int NumAxes = 0, NumButtons = 0;
};

struct TGrabador {
    void Graba(const TRectIG&, IDC&) {}
    void Vacia() {}
};
