#include "base/threads/TProcesosLentos.h"

#include <cstring>
#include <memory>
#include <vector>

#include "base/Platform.h"
#include "base/TRegistra.h"
#include "base/threads/MainThread.h"

namespace {

struct {
    bool (*ventana)(void*, TMonitorProc&, const char*, const char*, bool&, EModoProcesosLentos,
                    bool) = nullptr;
    int (*mensaje)(void*, const char*, const char*, int, int, TCallbackVarno*) = nullptr;
    void* datos = nullptr;
} avisos;

std::atomic<int> procesos_en_marcha = 0;
bool hay_reloj = false;

constexpr int pasos_en_padre = 1000;
constexpr int espera_ms = 100;  // before the window comes
constexpr int texto_largo = 150;
constexpr int icono_error = 16;

bool Llama_Ventana(TMonitorProc& m, const char* texto, const char* titulo, bool& no_responde,
                   EModoProcesosLentos modo) {
    return avisos.ventana && avisos.ventana(avisos.datos, m, texto, titulo, no_responde, modo,
                                            std::strlen(texto) > texto_largo);
}

// A job with all that its worker uses, so that it can be left behind.
class TTrabajo : public TTareaProcesosLentos {
public:
    TTrabajo(const TProcesosLentos& p) : monitor(p.Monitor_Padre, pasos_en_padre), borrar(p.Borrar) {
        Func = p.Func;
        Datos = p.Datos;
        Monitor = &monitor;
    }
    ~TTrabajo() override { Espera_Fin(); }

    void Finally() override {
        fin.SetEvent();
        if (abandonado) return;
        TMonitorProc nadie;
        bool no_responde = false;
        Llama_Ventana(nadie, "", "", no_responde, MPL_Fin_Hilo);
    }

    TMonitorProcHijo monitor;
    std::unique_ptr<TObjetoBorrable> borrar;
    TEventZKV fin;
    std::atomic<bool> abandonado = false;
};

// Jobs that no longer responded. They go when they have ended after all; one that never does is not waited
// for at the program's end.
struct TAbandonados {
    std::vector<std::unique_ptr<TTrabajo>> trabajos;
    void Limpia() {
        std::erase_if(trabajos, [](const auto& t) { return t->Terminado.load(); });
    }
    ~TAbandonados() {
        Limpia();
        for (auto& t : trabajos) t.release();
    }
} abandonados;  // main thread only

// Runs the job on its thread behind the wait window. False when it had to be left behind.
bool Espera_Trabajo(TTrabajo& trabajo, const TProcesosLentos& p) {
    if (!p.Mostrar_Ya) {
        TRelojTierra reloj;
        if (trabajo.fin.WaitForSingleObject(p.Espera_ms > 0 ? p.Espera_ms : espera_ms)) return true;
    }
    bool no_responde = false;
    Llama_Ventana(trabajo.monitor, p.Texto.c_str(), p.Titulo.c_str(), no_responde, MPL_Mostrar);
    if (!no_responde)
        while (!trabajo.Terminado) trabajo.fin.WaitForSingleObject(100);
    return !no_responde || trabajo.Terminado;
}

}  // namespace

bool Procesos_Lentos_On() { return procesos_en_marcha > 0; }

void SetCallbackProcesosLentos(bool (*win)(void*, TMonitorProc&, const char*, const char*, bool&,
                                           EModoProcesosLentos, bool),
                               int (*msg)(void*, const char*, const char*, int, int, TCallbackVarno*),
                               void* datos) {
    avisos = {win, msg, datos};
}

bool Ejecuta_Proceso_Lento(TFuncProcesoLento f, void* datos, DString& error, const char* texto,
                           const char* titulo, bool en_hilo) {
    TProcesosLentos p;
    p.Func = f;
    p.Datos = datos;
    p.Texto = texto;
    p.Titulo = titulo;
    p.En_Hilo = en_hilo;
    const bool bien = p.Ejecuta();
    error = p.Error;
    return bien;
}

bool TProcesosLentos::Ejecuta() {
    procesos_en_marcha++;
    auto trabajo = std::make_unique<TTrabajo>(*this);
    Borrar = nullptr;

    bool acabado = true;
    if (En_Hilo && Ventana && avisos.ventana && TThreadZKV::InMainThreadNow() && trabajo->Start())
        acabado = Espera_Trabajo(*trabajo, *this);
    else
        trabajo->Run();
    procesos_en_marcha--;

    bool bien = false;
    if (acabado) {
        bien = trabajo->Resultado;
        Error = trabajo->Error;
        if (!bien && Error.strlen() == 0 && trabajo->monitor.HayStop())
            Error = Texto_Cancelado ? Texto_Cancelado() : DString("Cancelled");
    } else {
        Error = "The thread does not respond";
        RegistraComun(Error, true);
        trabajo->abandonado = true;
        trabajo->monitor.Cancelado = true;
        trabajo->monitor.Suelta();
        abandonados.Limpia();
        abandonados.trabajos.push_back(std::move(trabajo));
    }
    trabajo.reset();
    if (!bien && Mostrar_Error && Error.strlen() && avisos.mensaje)
        avisos.mensaje(avisos.datos, Error, Titulo, icono_error, 0, nullptr);
    return bien;
}

// Work that a thread does itself moves its window on as it advances, once a second.
static thread_local double refrescado = -1;  // when; below 0: it has no window, or is refreshing it

static void Refresca_Ventana() {
    if (refrescado < 0 || GetTickCountAdvD() - refrescado < 1000) return;
    refrescado = -1;
    TMonitorProc nadie;
    bool no_responde = false;
    Llama_Ventana(nadie, "", "", no_responde, MPL_Refrescar);
    if (TMonitorProc::Al_Avanzar.load()) refrescado = GetTickCountAdvD();
}

void TProcesosLentos::StartWindow(TMonitorProc* m) {
    if (!m) return;  // there is nothing to show
    bool no_responde = false;
    Llama_Ventana(*m, Texto.c_str(), Titulo.c_str(), no_responde, MPL_Abrir);
    refrescado = GetTickCountAdvD();
    TMonitorProc::Al_Avanzar = Refresca_Ventana;
}

void TProcesosLentos::EndWindow(TMonitorProc* m) {
    TMonitorProc::Al_Avanzar = nullptr;
    refrescado = -1;
    TMonitorProc nadie;
    bool no_responde = false;
    Llama_Ventana(m ? *m : nadie, Texto.c_str(), Titulo.c_str(), no_responde, MPL_Acabar);
}

TProcesosLentosCB::TProcesosLentosCB(TFuncProcesoLento f, void* datos)
    : vivo_(std::make_shared<TProcesosLentosCB*>(this)) {
    Func = f;
    Datos = datos;
    Monitor = &monitor_;
}

TProcesosLentosCB::~TProcesosLentosCB() {
    *vivo_ = nullptr;
    if (Monitor && !Terminado) Monitor->Cancelar();
    Espera_Fin();
}

void RunOnMainThread(std::function<void()> call) {
    if (TProcesosLentosCB::Publica && !TThreadZKV::InMainThreadNow())
        TProcesosLentosCB::Publica(std::move(call));
    else
        call();
}

void TProcesosLentosCB::Finally() {
    if (!FuncFin) return;
    const auto acaba = [vivo = vivo_] {
        if (TProcesosLentosCB* p = *vivo) p->FuncFin(p->DatosCB, p->DatosFin, true);
    };
    if (Publica)
        Publica(acaba);
    else
        acaba();
}

TRelojTierra::TRelojTierra(bool muestra) : activo_(muestra && !hay_reloj && TThreadZKV::InMainThreadNow()) {
    if (!activo_) return;
    hay_reloj = true;
    if (Cursor_Ocupado) Cursor_Ocupado(true);
}

TRelojTierra::~TRelojTierra() {
    if (!activo_) return;
    hay_reloj = false;
    if (Cursor_Ocupado) Cursor_Ocupado(false);
}
