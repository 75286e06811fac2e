#pragma once
#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/DString.h"

class IniText;
class TvarConfig;

// The settings of one ini file: its text, and the setting objects bound to it (TvarConfig.h).
//
// Until `Init` every setting reads as its default, and changes stay in memory. A relative file name lies in
// the application-data folder; for it the file with the extension "default" in the program's data folder
// answers what the user's own file lacks. A change goes to the disk when the last write is more than eight
// seconds ago, at `Flush` and at the end, always as a whole new file. Failures to write become warnings.
//
// A store may be built before `main`. Any thread may read and change settings.
class TConfiguracion {
public:
    explicit TConfiguracion(const char* file, bool withoutFile = false);
    TConfiguracion(const TConfiguracion&) = delete;
    TConfiguracion& operator=(const TConfiguracion&) = delete;
    virtual ~TConfiguracion();

    virtual void Init();         // opens the file; a second call does nothing
    virtual void ReInitElems();  // every setting is read again at its next use
    void Flush();
    void FlushWhenDue() { Entra(), Sale(); }  // for a timer: a change doesn't wait for the next one

    // The keys of a section whose names begin so belong together. The next write puts all of them into the
    // file, where another copy of the program may have changed some; else it only puts what has changed here.
    void WriteTogether(const char* sec, const char* beginning = "");

    // All settings back to their defaults, in a new file that begins as a copy of `seed` unless that is
    // "".
    void SetByDefault(DString& seed);

    // By section and key. They answer whether a setting object has these names; the value is read or written
    // either way. What stands nowhere reads as "".
    bool GetValorStr(const char* sec, const char* key, DString& text);
    bool SetValorStr(const char* sec, const char* key, const char* text);
    bool SetValorDefault(const char* sec, const char* key);  // false, nothing done: no such setting object
    bool IsChosen(const char* sec, const char* key);         // it stands in the user's own file
    // What counts in this run while the user hasn't chosen anything, also after `SetByDefault`.
    void ChangeDefault(const char* sec, const char* key, const char* text);

    // `f` is called after each change of `v`, and whenever all are read again. It may read and change
    // settings, but not wait for another thread: the settings are locked meanwhile.
    void Listen(const TvarConfig& v, std::function<void()> f);

    DString File();  // the file in use; "" without one

private:
    friend class TvarConfig;

    void Register(TvarConfig* v);
    void Forget(TvarConfig* v);
    TvarConfig* Busca(const char* sec, const char* key) const;                  // the first one registered
    const char* Lee(const char* sec, const char* key, std::string& gap) const;  // null: in neither file
    void Write(const char* sec, const char* key, const char* text);
    template <class F>
    void ForEach(F f) const;
    void ReadAgain();                   // marks all as not read
    void ReadAgain(TvarConfig& first);  // those of that name
    void Changed(const TvarConfig& v);
    void ChangedSettings();  // tells all who listen
    class Dentro;
    void Entra();
    void Sale();                     // the last one writes the file when it is time
    DString Abre(const char* seed);  // -> what went wrong
    void Guarda();

    const std::string file_;  // as given
    const bool withoutFile_;
    std::string path_;  // where it is; "" when it can't be read and so isn't replaced

    std::recursive_mutex lock_;  // guards all below; held through `Dentro`
    int inside_ = 0;             // how often it is held
    // The first setting registered under each name; it knows the others. The names are its own.
    struct Nombre {
        std::string_view sec, clave;
        bool operator==(const Nombre&) const = default;
    };
    struct Hash {
        size_t operator()(const Nombre& n) const {
            const std::hash<std::string_view> hash;
            return hash(n.clave) * 31 + hash(n.sec);
        }
    };
    std::unordered_map<Nombre, TvarConfig*, Hash> elements_;
    std::unordered_map<const TvarConfig*, std::vector<std::function<void()>>> listeners_;
    std::unique_ptr<IniText> text_, default_;  // null before `Init`
    bool changed_ = false;
    bool warned_ = false;  // that it can't be written
    std::chrono::steady_clock::time_point written_;

    std::mutex saving_;  // one writes at a time, while others go on reading; locked before `lock_`
};
