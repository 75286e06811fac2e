/*
 * Runs slow jobs under the wait window and checks what the user sees and presses. Where a moment
 * has to be held still, the job loops on its own thread until phase changes, while callbacks
 * queued with When look at the window from the event loop and then move phase on. The checks have
 * to be queued before the job starts, since the call that starts it returns when the job is over
 * or given up. The last test has no such thread and drives the window by its own monitor calls.
 */
#include "base/Platform.h"
#include "base/TStringNomFitx.h"
#include "base/threads/TProcesosLentos.h"
#include "dialogs/TForm_Esperar_Proceso.h"
#include "files/translations/TIdiomaDef.h"
#include "support/WithWindows.h"
#include "vcl/TTimer.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/TextControls.h"

// Jobs that run on a thread of their own while the wait window shows.
class WaitWindow : public WithWindows {
protected:
    void SetUp() override {
        WithWindows::SetUp();
        const DString own = TStringNomFitx::Ret_Path_AppData();
        TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, own, own, own, own);
        DString error;
        ASSERT_TRUE(TIdiomaDef::Init2(0, error)) << error.c_str();
        TForm_Esperar_Proceso::InitCallbacks();
        // It is static and outlives a test, so a value left by the one before would let the next
        // job run through its loops at once.
        phase = 0;
    }
    // Runs even when an assertion has ended the test early, so the static LongestWait, cut to 0.5
    // in one test, is back at 120 for the next.
    void TearDown() override {
        SetCallbackProcesosLentos(nullptr, nullptr, nullptr);
        TForm_Esperar_Proceso::LongestWait = 120;
        WithWindows::TearDown();
    }
    static TForm_Esperar_Proceso* Window() {
        for (wxWindow* w : wxTopLevelWindows)
            if (auto* form = dynamic_cast<TForm_Esperar_Proceso*>(w); form && form->IsShown()) return form;
        return nullptr;
    }
    // Does this once the window is in that state.
    static void When(std::function<bool(TForm_Esperar_Proceso&)> estado,
                     std::function<void(TForm_Esperar_Proceso&)> accion) {
        // Each try queues the next one instead of looping, so the event loop stays free to draw
        // the window. The copies are needed because this call has returned by the time the lambda
        // runs.
        Later(
            [=] {
                if (TForm_Esperar_Proceso* v = Window(); v && estado(*v))
                    accion(*v);
                else
                    When(estado, accion);
            },
            50);
    }
    static void Foto(const char* nombre) {  // to look at
        const char* const carpeta = getenv("PICTURES");
        if (!carpeta) return;
        ASSERT_EQ(system((std::string("import -window root ") + carpeta + "/" + nombre).c_str()), 0);
    }
    static inline std::atomic<int> phase = 0;
};

TEST_F(WaitWindow, ShowsEachPartOfAJobAndClosesWithIt) {
    const SlowProcessFunction work = [](void*, DString&, TMonitorProc* m) {
        m->Start(4);
        m->Process = "Creando RED0";  // rooms below the windows write one language
        m->Incre();
        {
            // Takes 2 of the 4 steps of m, and the grandchild 1 of the 10 of this one. Both end
            // with the block, which is what brings the window back from three frames to one.
            TMonitorProcHijo hijo(m, 2);
            hijo.Start(10);
            hijo.Process =
                "Track of a day with a long name that needs more than one line of the window to be shown";
            hijo.Detail = "point 5";
            hijo.Incre(5);
            TMonitorProcHijo grandchild(&hijo, 1);
            grandchild.Start(0);
            grandchild.Process = "Step 8b2. ....";
            while (phase == 0) Sleep(10);
            m->Process = "12Km ";  // of a route that is looked for
        }
        while (phase == 1) Sleep(10);
        return true;
    };
    int alto = 0;
    // Capturing alto by reference holds because the job can't end before the inner callback has
    // set phase to 2, so this function is still running then.
    When([](auto& v) { return v.Frames().Numero() == 3 && v.BotCancelar->Visible; },
         [&](auto& v) {
             Foto("wait.png");
             EXPECT_EQ(v.Frames()[0].DfmData.Name, "Frame_Esperar_SubProceso_0");
             EXPECT_EQ(v.Frames()[1].ProgressBarProceso->GetValue(), 5000);
             // The whole job stands at (1 + 2 × 5/10) / 4 = 0.5, which is 5000 on a bar that
             // counts to 10000.
             EXPECT_EQ(v.Frames()[0].ProgressBarProceso->GetValue(), 5000);  // 1 of 4, and half of 2
             EXPECT_FALSE(v.Frames()[2].ProgressBarProceso->IsShown());
             alto = v.ClientHeight;
             EXPECT_LE(v.LabelDescripcion->GetRect().GetBottom(), v.PanelSuperior->GetSize().y);
             for (const auto& f : v.Frames()) EXPECT_GE(f.LabelDescripcion2->GetSize().y, 10);
             EXPECT_STREQ(DString(v.Frames()[0].LabelDescripcion2->Caption), "Building the road network");
             EXPECT_STREQ(DString(v.Frames()[2].LabelDescripcion2->Caption), "Step 8");
             EXPECT_GT(v.Frames()[1].LabelDescripcion2->GetSize().y,
                       v.Frames()[0].LabelDescripcion2->GetSize().y);
             // Releases the job after the three frames have been checked; sooner, they could
             // vanish during the checks.
             phase = 1;
             When([](auto& w) { return w.Frames().Numero() == 1; },
                  [&](auto& w) {
                      EXPECT_LT(w.ClientHeight, alto);
                      EXPECT_STREQ(DString(w.Frames()[0].LabelDescripcion2->Caption),
                                   "12 km to the destination");
                      phase = 2;
                  });
         });
    DString error;
    EXPECT_TRUE(Ejecuta_Proceso_Lento(work, nullptr, error, "Opening files", "VarnoGPSPerdo"));
    EXPECT_EQ(phase, 2);
    EXPECT_FALSE(Window());
}

TEST_F(WaitWindow, CancelsByItsButtonAndByItsCloseBox) {
    // Makes no progress, but asks the monitor again and again: Incre turns false once the user
    // cancels. The job leaves the error text alone, so the words expected below come from
    // elsewhere.
    const SlowProcessFunction work = [](void*, DString&, TMonitorProc* m) {
        m->Start(100);
        while (m->Incre(0)) Sleep(10);
        return false;
    };
    for (const bool button : {true, false}) {
        // Close returns a value and the two branches must agree in type, hence the cast to void.
        When([](auto& v) { return v.BotCancelar->IsShown(); },
             [=](auto& v) { button ? PressAt(*v.BotCancelar) : static_cast<void>(v.Close()); });
        DString error;
        EXPECT_FALSE(Ejecuta_Proceso_Lento(work, nullptr, error, "Working", ""));
        EXPECT_EQ(error, "Cancelled by the user");
    }
}

TEST_F(WaitWindow, GivesUpAJobThatDoesNotRespondIfItsDataStay) {
    TForm_Esperar_Proceso::LongestWait = 0.5;
    // Never asks its monitor, so pressing cancel can't end it; it hangs until phase is changed
    // from outside.
    const SlowProcessFunction work = [](void*, DString&, TMonitorProc* m) {
        m->Start(100);
        while (phase == 0) Sleep(10);
        phase = 2;
        return true;
    };
    When([](auto& v) { return v.BotCancelar->IsShown(); }, [](auto& v) { v.BotCancelarClick(nullptr); });
    TProcesosLentos process;
    process.Func = work;
    process.Borrar = new DeletableObject;
    EXPECT_FALSE(process.Ejecuta());
    EXPECT_GE(process.Error.strstr("does not respond"), 0) << process.Error.c_str();
    // The job given up is still in its loop. It is let out and waited for, or its late write to
    // phase would disturb the second half.
    phase = 1;
    EXPECT_TRUE(WaitUntil([] { return phase == 2; }));

    // Any other one is waited for: the window that gave it up comes again.
    phase = 0;
    When([](auto& v) { return v.BotCancelar->IsShown(); },
         [=](auto& first) {
             first.BotCancelarClick(nullptr);
             When([](auto& v) { return v.BotCancelar->Enabled && v.BotCancelar->IsShown(); },
                  [](auto&) { phase = 1; });
         });
    DString error;
    // Cancel was pressed here too, but the job finished its work in the end, and its own result
    // counts.
    EXPECT_TRUE(Ejecuta_Proceso_Lento(work, nullptr, error, "Working", ""));
    EXPECT_EQ(phase, 2);
}

// The wait window for work of the main thread itself must not keep that from going on.
TEST_F(WaitWindow, StandsBesideWorkOfTheMainThread) {
    TMonitorProc m;
    m.Start(10);
    TProcesosLentos p;
    p.Texto = "Drawing";
    p.StartWindow(&m);
    // No event loop runs in this test, so whatever the window does happens inside these calls.
    EXPECT_TRUE(m.Incre());
    EXPECT_FALSE(Window());  // short work needs none
    Sleep(1050);
    EXPECT_TRUE(m.Incre());  // once a second the window moves on, and hears its button
    ASSERT_TRUE(Window() && Window()->BotCancelar->Visible);
    EXPECT_EQ(Window()->Frames()[0].ProgressBarProceso->Position, 2000);
    Window()->BotCancelarClick(nullptr);
    // The false result is how work on the main thread learns that it was cancelled.
    EXPECT_FALSE(m.Incre());
    p.EndWindow();
    EXPECT_FALSE(Window());
}
