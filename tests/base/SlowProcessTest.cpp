/*
 * Follows a long job from its progress monitor through its thread to the wait window and the final
 * message. Window and Job stand in for the user interface and the work, and record how they are
 * called. The window callbacks, CancelledText, Publish and BusyCursor are shared by the whole
 * program, so each test that sets one also clears it.
 */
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
        // The child stands for 5 of the parent's 10 steps. At 40 of 100 it adds 40% of 5, that is
        // 2 steps, so the parent shows (2 + 2) / 10 = 40%.
        TMonitorProcHijo hijo(&m, 5);
        EXPECT_EQ(m.Porcentaje(), 20);
        hijo.Start(100);
        hijo.Position = 40;
        EXPECT_DOUBLE_EQ(m.Porcentaje(), 40);
        m.Process = "Reading";
        m.Detail << "map" << 7;
        hijo.Process = "Unpacking";
        EXPECT_STREQ(m.Texto_Proceso(false), "Reading  map7");
        EXPECT_STREQ(m.Texto_Proceso(true), "Reading  map7 Unpacking");
    }
    EXPECT_EQ(m.Child, nullptr);
    // When the child goes it unhooks itself and books its full share, 2 + 5, though it had reached
    // just 40 of its 100.
    EXPECT_EQ(m.Position, 7);
    m.Position = 12;
    // The percentage is not held at 100: 12 of 10 steps give 120.
    EXPECT_DOUBLE_EQ(m.Porcentaje(), 120);
    m.Reset();
    EXPECT_EQ(m.Position, -1);
    EXPECT_EQ(m.Process.strlen(), 0);
}

TEST(TMonitorProc, CancelsBelowAndIsSeenFromBelow) {
    TMonitorProc grandparent;
    TMonitorProcHijo padre(&grandparent, 1), hijo(&padre, 1);
    int avisos = 0;
    hijo.CancelData = &avisos;
    hijo.FuncCancel = [](void* n) { ++*static_cast<int*>(n); };
    EXPECT_TRUE(hijo.Incre());
    // Set directly, the mark stays in the grandparent, and the child finds it by looking up
    // through its parents. That is why its own Cancelado is still false below.
    grandparent.Cancelado = true;
    EXPECT_FALSE(hijo.Incre());
    EXPECT_TRUE(hijo.HayStop());
    EXPECT_FALSE(hijo.Cancelado);
    // Starting again clears the mark, so the children may go on.
    grandparent.Start(1);
    EXPECT_FALSE(hijo.HayStop());
    // Cancelar works downwards: it marks the child and calls its FuncCancel once, but leaves the
    // grandparent running.
    padre.Cancelar();
    EXPECT_FALSE(grandparent.HayStop());
    EXPECT_TRUE(hijo.Cancelado);
    EXPECT_EQ(avisos, 1);
    // The sleep has to end at once on a cancelled monitor, or the test would hang for a minute.
    EXPECT_FALSE(hijo.Sleep(60000));
}

// Code that got no monitor can call the static forms with null. A child without a parent works as
// a monitor of its own, so its Incre gives true.
TEST(TMonitorProc, MayBeAbsent) {
    TMonitorProc::Start(nullptr, 5);
    EXPECT_FALSE(TMonitorProc::Incre(nullptr));
    EXPECT_FALSE(TMonitorProc::HayStop(nullptr));
    EXPECT_TRUE(TMonitorProc::Sleep(nullptr, 1));
    TMonitorProcHijo hijo(nullptr, 5);
    EXPECT_TRUE(hijo.Incre());
}

TEST(TThreadZKV, RunsThenFinishesAndMayStartAgain) {
    struct WaitingThread : TThreadZKV {
        WaitingThread() : TThreadZKV("a name longer than the system takes") { SetPriority(2); }
        // The thread has to end here, in the derived destructor. Later, in the base one, Run and
        // Finally of this struct and its fields would be gone.
        ~WaitingThread() override {
            Parar = true;
            WaitForEnd();
        }
        void Run() override {
            onMain = InMainThreadNow();
            turns++;
        }
        void Finally() override { finales = turns; }
        bool onMain = true;
        // Plain numbers are enough because the test reads them after WaitForEnd.
        int turns = 0, finales = 0;
        using TThreadZKV::WaitForEnd;
    } thread;
    EXPECT_TRUE(thread.Start());
    // A second start right after the first is not lost: Run is done twice, and Finally, coming
    // after it, notes 2.
    EXPECT_TRUE(thread.Start());
    thread.WaitForEnd();
    EXPECT_EQ(thread.finales, 2);
    EXPECT_FALSE(thread.onMain);
    EXPECT_TRUE(TThreadZKV::InMainThreadNow());
}

// A wait window that notes how it is called, and ends when the job does or as the test says.
struct Window {
    // With wait the window stays until the job has ended, cancel presses the button at once, and
    // abandon reports that the job does not respond.
    bool wait = true, cancel = false, abandon = false;
    std::atomic<int> shown = 0, threadEnd = 0;
    bool longForm = false;
    std::string texto, title, mensaje;

    static bool Reveal(void* datos, TMonitorProc& m, const char* texto, const char* title,
                       bool& notResponding, EModoProcesosLentos modo, bool longForm) {
        auto& v = *static_cast<Window*>(datos);
        if (modo == MPL_ThreadEnded) v.threadEnd++;
        // The same callback also serves other moments than showing, such as the end of the thread,
        // and those must not count as a shown window.
        if (modo != MPL_Show) return true;
        v.shown++;
        v.texto = texto;
        v.title = title;
        v.longForm = longForm;
        if (v.cancel) m.Cancelar();
        if (v.abandon) notResponding = true;
        // The monitor is the sole link to the job, so its Terminado is polled.
        if (v.wait && !v.abandon)
            while (!m.Terminado) Sleep(1);
        return v.wait;
    }
    static int TellAbout(void* datos, const char* texto, const char* title, int, int, TCallbackVarno*) {
        static_cast<Window*>(datos)->mensaje = std::string(title) + ": " + texto;
        return 1;
    }
    // The callbacks keep a pointer to this object, so the destructor has to take them out before
    // it becomes invalid.
    Window() { SetCallbackProcesosLentos(Reveal, TellAbout, this); }
    ~Window() { SetCallbackProcesosLentos(nullptr, nullptr, nullptr); }
};

struct Job {
    int lastsMs = 0;
    bool ok = true;
    const char* error = "";
    bool onMain = false, running = false;

    static bool Do(void* datos, DString& error, TMonitorProc* m) {
        auto& t = *static_cast<Job*>(datos);
        t.onMain = TThreadZKV::InMainThreadNow();
        t.running = Procesos_Lentos_On();
        error = t.error;
        // A cancelled Sleep returns false, so a cancelled job reports failure even when ok is
        // true.
        return m->Sleep(t.lastsMs) && t.ok;
    }
};

// The job leaves the main thread only when there is a window and inThread asks for it. Even then
// the window appears just for a job that lasts.
TEST(TProcesosLentos, ChoosesThreadAndWindow) {
    struct {
        bool withWindow, inThread, shortened;
        bool onMain;
        int shown;
    } cases[] = {
        {false, true, false, true, 0},
        {true, false, false, true, 0},
        {true, true, true, false, 0},
        {true, true, false, false, 1},
    };
    for (const auto& c : cases) {
        std::unique_ptr<Window> v;
        if (c.withWindow) v = std::make_unique<Window>();
        Job t;
        // 250 ms outlasts the delay before the window is shown; 0 ends within it.
        t.lastsMs = c.shortened ? 0 : 250;
        t.error = "a note";
        DString error;
        EXPECT_TRUE(Ejecuta_Proceso_Lento(Job::Do, &t, error, "Reading", "Maps", c.inThread));
        EXPECT_STREQ(error, "a note");
        EXPECT_EQ(t.onMain, c.onMain);
        EXPECT_TRUE(t.running);
        EXPECT_FALSE(Procesos_Lentos_On());
        if (!v) continue;
        EXPECT_EQ(v->shown, c.shown);
        // The end of the thread is reported once for a job in a thread, even if no window was
        // shown, and not at all otherwise.
        EXPECT_EQ(v->threadEnd, c.inThread);
        EXPECT_EQ(v->title + v->texto, c.shown ? "MapsReading" : "");
    }
}

TEST(TProcesosLentos, ReportsFailureOnce) {
    Window v;
    Job t;
    t.ok = false;
    t.error = "No such map";
    TProcesosLentos p;
    p.Func = Job::Do;
    p.Datos = &t;
    p.Titulo = "Maps";
    // 151 characters are enough to make the window take its long form.
    p.Texto = std::string(151, 'x').c_str();
    p.ShowNow = p.ShowError = true;
    // The window now returns at once, so the process has to wait for the job by itself.
    v.wait = false;
    EXPECT_FALSE(p.Ejecuta());
    EXPECT_TRUE(v.longForm);
    EXPECT_EQ(v.mensaje, "Maps: No such map");

    // An exception in the job must not escape from its thread: its text becomes the error.
    p.Func = [](void*, DString&, TMonitorProc*) -> bool { throw std::runtime_error("broken"); };
    EXPECT_FALSE(p.Ejecuta());
    EXPECT_STREQ(p.Error, "broken");
}

TEST(TProcesosLentos, TellsACancelFromAFailure) {
    Window v;
    v.cancel = true;
    Job t;
    t.lastsMs = 60000;
    TProcesosLentos::CancelledText = [] { return DString("Stopped"); };
    DString error;
    EXPECT_FALSE(Ejecuta_Proceso_Lento(Job::Do, &t, error, "", ""));
    EXPECT_STREQ(error, "Stopped");
    TProcesosLentos::CancelledText = nullptr;
}

TEST(TProcesosLentos, LeavesAStuckJobBehind) {
    // Derives from DeletableObject so that the process can delete it through Borrar, after the
    // abandoned job has finished with it.
    struct Datos : DeletableObject {
        std::promise<void> ended;
        std::promise<bool> seen;
    };
    auto* datos = new Datos;
    // Taken now, because datos may be deleted as soon as the job ends.
    auto seen = datos->seen.get_future();
    Window v;
    v.abandon = true;
    {
        TMonitorProc padre;
        TProcesosLentos p;
        // Borrar hands over the ownership, so the test must not delete datos itself.
        p.Datos = p.Borrar = datos;
        p.ParentMonitor = &padre;
        p.Func = [](void* d, DString& error, TMonitorProc* m) {
            // Datos was assigned from Borrar, so the pointer has to go back through
            // DeletableObject before it is cast to the full type.
            auto& datos = *static_cast<Datos*>(static_cast<DeletableObject*>(d));
            datos.ended.get_future().wait();
            // By now p is gone, so error and m must refer to something that lives as long as the
            // job.
            error = "late";
            datos.seen.set_value(m->HayStop());
            return true;
        };
        EXPECT_FALSE(p.Ejecuta());
        EXPECT_STREQ(p.Error, "The thread does not respond");
        // The abandoned job must not stay hooked to a monitor that is about to be destroyed.
        EXPECT_EQ(padre.Child, nullptr);
    }
    // Still valid here, since the job is waiting for this very promise and cannot have ended.
    datos->ended.set_value();
    EXPECT_TRUE(seen.get());
}

TEST(TProcesosLentosCB, EndsOnTheMainThread) {
    std::promise<std::function<void()>> sent;
    // Takes the place of the main loop: the call is kept so that the test can run it when it
    // chooses.
    TProcesosLentosCB::Publish = [&](std::function<void()> f) { sent.set_value(f); };
    // Static so that the function without captures can reach it and still serve as a plain
    // function pointer.
    static int calls;
    calls = 0;
    const auto fin = [](void* cb, void* p, bool ok) {
        EXPECT_TRUE(ok);
        calls += *static_cast<int*>(cb);
        // The end function may delete the process that is calling it, so nothing may touch that
        // object afterwards.
        delete *static_cast<TProcesosLentosCB**>(p);
    };
    int one = 1, ten = 10;
    for (bool deletedBefore : {false, true}) {
        Job t;
        TMonitorProc monitor;
        auto* p = new TProcesosLentosCB(Job::Do, &t);
        p->Monitor = &monitor;
        p->CallbackData = &one;
        p->EndData = &p;
        p->EndFunction = fin;
        p->Start();
        const auto call = sent.get_future().get();
        // A promise can be fulfilled once, so the next round needs a new one.
        sent = {};
        // Changed after the job has ended: the count of 10 instead of 1 shows that the data is
        // read when the call runs. In the second round the object is already deleted, the call
        // does nothing and the count stays at 10.
        p->CallbackData = &ten;
        if (deletedBefore) delete p;
        call();
        EXPECT_EQ(calls, 10);
    }
    TProcesosLentosCB::Publish = nullptr;
}

TEST(TRelojTierra, ShowsOnlyTheOutermostOne) {
    std::string seen;
    TRelojTierra::BusyCursor = [&](bool si) { seen += si ? '+' : '-'; };
    {
        TRelojTierra fuera, dentro;
        TRelojTierra nothing(false);
        // An object made outside the main thread must not touch the cursor.
        std::thread([] { TRelojTierra foreign; }).join();
    }
    // One switch on and one off, although two objects were nested.
    EXPECT_EQ(seen, "+-");
    TRelojTierra::BusyCursor = nullptr;
}

}  // namespace
