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
    const std::lock_guard cierre(cerrojo_);
    if (!Contiene(ignorados_, codigo)) ignorados_.push_back(codigo);
}

void TCallbackWarningsVarnoGPS::Debuga(int codigo) {
    const std::lock_guard cierre(cerrojo_);
    if (std::erase(debug_, codigo) == 0) debug_.push_back(codigo);
}

bool TCallbackWarningsVarnoGPS::Ignorado(int codigo) const {
    const std::lock_guard cierre(cerrojo_);
    return Contiene(ignorados_, codigo);
}

bool TCallbackWarningsVarnoGPS::EnDebug(int codigo) const {
    const std::lock_guard cierre(cerrojo_);
    return Contiene(debug_, codigo);
}

// Whether the previous warning had this number and came less than 10 seconds ago.
static bool EsRepetido(int codigo) {
    using namespace std::chrono;
    static std::mutex cerrojo;
    static int ultimo = 0;
    static steady_clock::time_point cuando;
    static bool hubo = false;
    const std::lock_guard cierre(cerrojo);
    const auto ahora = steady_clock::now();
    const bool repetido = hubo && codigo == ultimo && ahora - cuando < 10s;
    ultimo = codigo, cuando = ahora, hubo = true;
    return repetido;
}

void Warning_VarnoGPS(int codigo, const char* texto, int tipo) {
    DString linea(TThreadZKV::InMainThreadNow() ? "" : "     th->");
    linea << "Warning " << codigo << ": " << texto;
    RegistraComun(linea);

    const bool repetido = EsRepetido(codigo);
    const bool en_debug = CallbackWarningsVarnoGPS.EnDebug(codigo);
    if (en_debug) DebugBreak();
    if (tipo == 3 || tipo == 4) {
        if (repetido) return;
        tipo -= 3;
    }
    if (CallbackWarningsVarnoGPS.Func && (en_debug || !CallbackWarningsVarnoGPS.Ignorado(codigo)))
        CallbackWarningsVarnoGPS.Func(codigo, texto, tipo);
}
