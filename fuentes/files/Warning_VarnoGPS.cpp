#include "files/Warning_VarnoGPS.h"

#include <algorithm>
#include <chrono>

#include "base/Platform.h"
#include "base/TRegistra.h"
#include "base/threads/TThreadZKV.h"

__attribute__((init_priority(200))) TCallbackWarningsVarnoGPS CallbackWarningsVarnoGPS;

static bool Contiene(const std::vector<int>& lista, int n) {
    return std::find(lista.begin(), lista.end(), n) != lista.end();
}

void TCallbackWarningsVarnoGPS::Ignora(int codigo) {
    const std::lock_guard guard(lock_);
    if (!Contiene(ignored_, codigo)) ignored_.push_back(codigo);
}

void TCallbackWarningsVarnoGPS::Debuga(int codigo) {
    const std::lock_guard guard(lock_);
    if (std::erase(debug_, codigo) == 0) debug_.push_back(codigo);
}

bool TCallbackWarningsVarnoGPS::IsIgnored(int codigo) const {
    const std::lock_guard guard(lock_);
    return Contiene(ignored_, codigo);
}

bool TCallbackWarningsVarnoGPS::InDebug(int codigo) const {
    const std::lock_guard guard(lock_);
    return Contiene(debug_, codigo);
}

// Whether the previous warning had this number and came less than 10 seconds ago.
static bool IsRepeated(int codigo) {
    using namespace std::chrono;
    static std::mutex lock;
    static int ultimo = 0;
    static steady_clock::time_point when;
    static bool hadOne = false;
    const std::lock_guard guard(lock);
    const auto now = steady_clock::now();
    const bool repeated = hadOne && codigo == ultimo && now - when < 10s;
    ultimo = codigo, when = now, hadOne = true;
    return repeated;
}

void Warning_VarnoGPS(int codigo, const char* texto, int tipo) {
    DString linea(TThreadZKV::InMainThreadNow() ? "" : "     th->");
    linea << "Warning " << codigo << ": " << texto;
    RegistraComun(linea);

    const bool repeated = IsRepeated(codigo);
    const bool inDebug = CallbackWarningsVarnoGPS.InDebug(codigo);
    if (inDebug) DebugBreak();
    if (tipo == 3 || tipo == 4) {
        if (repeated) return;
        tipo -= 3;
    }
    if (CallbackWarningsVarnoGPS.Func && (inDebug || !CallbackWarningsVarnoGPS.IsIgnored(codigo)))
        CallbackWarningsVarnoGPS.Func(codigo, texto, tipo);
}
