#include "base/threads/TProcesosLentos.h"

#include <gtest/gtest.h>

#include <future>
#include <stdexcept>

#include "base/Platform.h"

namespace {

TEST(TMonitorProc, AddsTheChildsShare) {
    TMonitorProc m;
    EXPECT_EQ(m.Porcentaje(), 0);
    m.Start(10);
    EXPECT_TRUE(m.Incre(2));
    {
        TMonitorProcHijo hijo(&m, 5);
        EXPECT_EQ(m.Porcentaje(), 20);
        hijo.Start(100);
        hijo.Posicion = 40;
        EXPECT_DOUBLE_EQ(m.Porcentaje(), 40);
        m.Proceso = "Reading";
        m.Detalle << "map" << 7;
        hijo.Proceso = "Unpacking";
        EXPECT_STREQ(m.Texto_Proceso(false), "Reading  map7");
        EXPECT_STREQ(m.Texto_Proceso(true), "Reading  map7 Unpacking");
    }
    EXPECT_EQ(m.Hijo, nullptr);
    EXPECT_EQ(m.Posicion, 7);
    m.Posicion = 12;
    EXPECT_DOUBLE_EQ(m.Porcentaje(), 120);
    m.Reset();
    EXPECT_EQ(m.Posicion, -1);
    EXPECT_EQ(m.Proceso.strlen(), 0);
}

TEST(TMonitorProc, CancelsBelowAndIsSeenFromBelow) {
    TMonitorProc abuelo;
    TMonitorProcHijo padre(&abuelo, 1), hijo(&padre, 1);
    int avisos = 0;
    hijo.DatosCancel = &avisos;
    hijo.FuncCancel = [](void* n) { ++*static_cast<int*>(n); };
    EXPECT_TRUE(hijo.Incre());
    abuelo.Cancelado = true;
    EXPECT_FALSE(hijo.Incre());
    EXPECT_TRUE(hijo.HayStop());
    EXPECT_FALSE(hijo.Cancelado);
    abuelo.Start(1);
    EXPECT_FALSE(hijo.HayStop());
    padre.Cancelar();
    EXPECT_FALSE(abuelo.HayStop());
    EXPECT_TRUE(hijo.Cancelado);
    EXPECT_EQ(avisos, 1);
    EXPECT_FALSE(hijo.Sleep(60000));
}

TEST(TMonitorProc, MayBeAbsent) {
    TMonitorProc::Start(nullptr, 5);
    EXPECT_FALSE(TMonitorProc::Incre(nullptr));
    EXPECT_FALSE(TMonitorProc::HayStop(nullptr));
    EXPECT_TRUE(TMonitorProc::Sleep(nullptr, 1));
    TMonitorProcHijo hijo(nullptr, 5);
    EXPECT_TRUE(hijo.Incre());
}

TEST(TThreadZKV, RunsThenFinishesAndMayStartAgain) {
    struct Hilo : TThreadZKV {
        Hilo() : TThreadZKV("a name longer than the system takes") { SetPriority(2); }
        ~Hilo() override {
            Parar = true;
            Espera_Fin();
        }
        void Run() override {
            principal = InMainThreadNow();
            vueltas++;
        }
        void Finally() override { finales = vueltas; }
        bool principal = true;
        int vueltas = 0, finales = 0;
        using TThreadZKV::Espera_Fin;
    } hilo;
    EXPECT_TRUE(hilo.Start());
    EXPECT_TRUE(hilo.Start());
    hilo.Espera_Fin();
    EXPECT_EQ(hilo.finales, 2);
    EXPECT_FALSE(hilo.principal);
    EXPECT_TRUE(TThreadZKV::InMainThreadNow());
}

// A wait window that notes how it is called, and ends when the job does or as the test says.
struct Ventana {
    bool espera = true, cancela = false, abandona = false;
    std::atomic<int> mostrada = 0, fin_hilo = 0;
    bool larga = false;
    std::string texto, titulo, mensaje;

    static bool Muestra(void* datos, TMonitorProc& m, const char* texto, const char* titulo,
                        bool& no_responde, EModoProcesosLentos modo, bool larga) {
        auto& v = *static_cast<Ventana*>(datos);
        if (modo == MPL_Fin_Hilo) v.fin_hilo++;
        if (modo != MPL_Mostrar) return true;
        v.mostrada++;
        v.texto = texto;
        v.titulo = titulo;
        v.larga = larga;
        if (v.cancela) m.Cancelar();
        if (v.abandona) no_responde = true;
        if (v.espera && !v.abandona)
            while (!m.Terminado) Sleep(1);
        return v.espera;
    }
    static int Avisa(void* datos, const char* texto, const char* titulo, int, int, TCallbackVarno*) {
        static_cast<Ventana*>(datos)->mensaje = std::string(titulo) + ": " + texto;
        return 1;
    }
    Ventana() { SetCallbackProcesosLentos(Muestra, Avisa, this); }
    ~Ventana() { SetCallbackProcesosLentos(nullptr, nullptr, nullptr); }
};

struct Trabajo {
    int dura_ms = 0;
    bool bien = true;
    const char* error = "";
    bool en_principal = false, en_marcha = false;

    static bool Haz(void* datos, DString& error, TMonitorProc* m) {
        auto& t = *static_cast<Trabajo*>(datos);
        t.en_principal = TThreadZKV::InMainThreadNow();
        t.en_marcha = Procesos_Lentos_On();
        error = t.error;
        return m->Sleep(t.dura_ms) && t.bien;
    }
};

TEST(TProcesosLentos, ChoosesThreadAndWindow) {
    struct {
        bool con_ventana, en_hilo, corto;
        bool en_principal;
        int mostrada;
    } casos[] = {
        {false, true, false, true, 0},
        {true, false, false, true, 0},
        {true, true, true, false, 0},
        {true, true, false, false, 1},
    };
    for (const auto& c : casos) {
        std::unique_ptr<Ventana> v;
        if (c.con_ventana) v = std::make_unique<Ventana>();
        Trabajo t;
        t.dura_ms = c.corto ? 0 : 250;
        t.error = "a note";
        DString error;
        EXPECT_TRUE(Ejecuta_Proceso_Lento(Trabajo::Haz, &t, error, "Reading", "Maps", c.en_hilo));
        EXPECT_STREQ(error, "a note");
        EXPECT_EQ(t.en_principal, c.en_principal);
        EXPECT_TRUE(t.en_marcha);
        EXPECT_FALSE(Procesos_Lentos_On());
        if (!v) continue;
        EXPECT_EQ(v->mostrada, c.mostrada);
        EXPECT_EQ(v->fin_hilo, c.en_hilo);
        EXPECT_EQ(v->titulo + v->texto, c.mostrada ? "MapsReading" : "");
    }
}

TEST(TProcesosLentos, ReportsFailureOnce) {
    Ventana v;
    Trabajo t;
    t.bien = false;
    t.error = "No such map";
    TProcesosLentos p;
    p.Func = Trabajo::Haz;
    p.Datos = &t;
    p.Titulo = "Maps";
    p.Texto = std::string(151, 'x').c_str();
    p.Mostrar_Ya = p.Mostrar_Error = true;
    v.espera = false;
    EXPECT_FALSE(p.Ejecuta());
    EXPECT_TRUE(v.larga);
    EXPECT_EQ(v.mensaje, "Maps: No such map");

    p.Func = [](void*, DString&, TMonitorProc*) -> bool { throw std::runtime_error("broken"); };
    EXPECT_FALSE(p.Ejecuta());
    EXPECT_STREQ(p.Error, "broken");
}

TEST(TProcesosLentos, TellsACancelFromAFailure) {
    Ventana v;
    v.cancela = true;
    Trabajo t;
    t.dura_ms = 60000;
    TProcesosLentos::Texto_Cancelado = [] { return DString("Stopped"); };
    DString error;
    EXPECT_FALSE(Ejecuta_Proceso_Lento(Trabajo::Haz, &t, error, "", ""));
    EXPECT_STREQ(error, "Stopped");
    TProcesosLentos::Texto_Cancelado = nullptr;
}

TEST(TProcesosLentos, LeavesAStuckJobBehind) {
    struct Datos : TObjetoBorrable {
        std::promise<void> acaba;
        std::promise<bool> visto;
    };
    auto* datos = new Datos;
    auto visto = datos->visto.get_future();
    Ventana v;
    v.abandona = true;
    {
        TMonitorProc padre;
        TProcesosLentos p;
        p.Datos = p.Borrar = datos;
        p.Monitor_Padre = &padre;
        p.Func = [](void* d, DString& error, TMonitorProc* m) {
            auto& datos = *static_cast<Datos*>(static_cast<TObjetoBorrable*>(d));
            datos.acaba.get_future().wait();
            error = "late";
            datos.visto.set_value(m->HayStop());
            return true;
        };
        EXPECT_FALSE(p.Ejecuta());
        EXPECT_STREQ(p.Error, "The thread does not respond");
        EXPECT_EQ(padre.Hijo, nullptr);
    }
    datos->acaba.set_value();
    EXPECT_TRUE(visto.get());
}

TEST(TProcesosLentosCB, EndsOnTheMainThread) {
    std::promise<std::function<void()>> enviado;
    TProcesosLentosCB::Publica = [&](std::function<void()> f) { enviado.set_value(f); };
    static int llamadas;
    llamadas = 0;
    const auto fin = [](void* cb, void* p, bool ok) {
        EXPECT_TRUE(ok);
        llamadas += *static_cast<int*>(cb);
        delete *static_cast<TProcesosLentosCB**>(p);
    };
    int uno = 1, diez = 10;
    for (bool borrado_antes : {false, true}) {
        Trabajo t;
        TMonitorProc monitor;
        auto* p = new TProcesosLentosCB(Trabajo::Haz, &t);
        p->Monitor = &monitor;
        p->DatosCB = &uno;
        p->DatosFin = &p;
        p->FuncFin = fin;
        p->Start();
        const auto llamada = enviado.get_future().get();
        enviado = {};
        p->DatosCB = &diez;
        if (borrado_antes) delete p;
        llamada();
        EXPECT_EQ(llamadas, 10);
    }
    TProcesosLentosCB::Publica = nullptr;
}

TEST(TRelojTierra, ShowsOnlyTheOutermostOne) {
    std::string visto;
    TRelojTierra::Cursor_Ocupado = [&](bool si) { visto += si ? '+' : '-'; };
    {
        TRelojTierra fuera, dentro;
        TRelojTierra nada(false);
        std::thread([] { TRelojTierra ajeno; }).join();
    }
    EXPECT_EQ(visto, "+-");
    TRelojTierra::Cursor_Ocupado = nullptr;
}

}  // namespace
