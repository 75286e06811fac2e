#pragma once
#include <functional>
#include <mutex>
#include <vector>

#include "base/TStringNomFitx.h"
#include "files/ini/TvarConfig.h"

// The ten names used last, newest first, kept in section "Files" of the settings.
//
// Names that differ only in letter case are one. In the file they are joined by ","; a name that holds a
// comma stands in double quotes there.
class TConfigRecent {
public:
    char Letter;                     // names the list in the commands of its menu; 0: none
    std::function<void()> FuncMenu;  // called after each change, to build that menu again

    TConfigRecent(bool linked, const char* key, TConfiguracion& store, const char* fallback = "",
                  char letter = 0);

    void ReadRecents();                                             // takes over what the settings hold now
    int Numero() const { return static_cast<int>(names_.size()); }  // 0 before the first reading, then 10
    const char* operator[](int i);  // "" at a free place; throws TXErrorVectoresDG outside the ten

    void Nuevo_Archivo(const DString& name);  // to the front; an entry that is there keeps its writing
    void Saca_Archivo(const TStringNomFitx& name);
    void Clear();

private:
    void Change(const std::function<void()>& change);  // of `names_`, which it then stores

    std::recursive_mutex lock_;
    TstringConfig text_;
    DString read_;  // what `names_` was made of
    std::vector<DString> names_;
};
