/*
 * Checks how long elements live and who hears of their end: links between partners, numbers that
 * stand in for pointers, singletons, delayed deletion, and read or write blocks across threads.
 * TestElement does the watching, noting lost partners in unlinked and deleted children in
 * destroyed. Links, numbers and singletons are reached through static or free functions, so they
 * are shared by the tests. Blocks are scoped objects, and the braces decide how long each is held.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "base/threads/MainThread.h"
#include "elements/TElementoGPS_Singleton.h"
#include "elements/filetypes/TFicheroStreamElementoGPS.h"
#include "elements/lifetime/ElementLinks.h"
#include "elements/lifetime/TGarbage_TElementoGPS.h"
#include "elements/lifetime/TTablaLinksElemGPS.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "support/TestElement.h"

namespace {

using Links = TTablaLinksElemGPS;

TEST(Links, PartnersAreToldOnce) {
    TestElement a("a"), c("c");
    auto b = std::make_unique<TestElement>("b");
    const TElementoGPS* pb = b.get();
    // The pair is linked in both directions, which still counts as one link, so the end of b adds
    // a single entry to a.unlinked. A null partner is ignored.
    Links::Linka(&a, b.get());
    Links::Linka(b.get(), &a);
    Links::Linka(&a, &c);
    Links::Linka(&a, nullptr);
    EXPECT_EQ(Links::GetOtro(&a), pb);
    EXPECT_EQ(Links::GetOtro(&c), &a);
    b.reset();  // by its destructor
    EXPECT_EQ(a.unlinked, std::vector<const TElementoGPS*>{pb});
    EXPECT_EQ(Links::GetOtro(&a), &c);
    // Deleted tells the partner, not the element it is called for: c gets its notice while
    // a.unlinked stays at the one from b.
    Links::Deleted(&a);
    EXPECT_EQ(Links::GetOtro(&c), nullptr);
    EXPECT_EQ(c.unlinked.size(), 1u);
    EXPECT_TRUE(a.unlinked.size() == 1 && !a.bits.isLinked && !c.bits.isLinked);
}

TEST(Links, APartnerMayDieWhenItIsTold) {
    struct ShortLived : TestElement {
        // The partner vanishes in the middle of Deleted(&a), and its other link, the one to b,
        // leaves the same table. Deleted can't rely on a position kept from before the call. Three
        // rounds give b three notices.
        void DesvinculaLink(TElementoGPS*) override { delete this; }
    };
    TestElement a("a"), b("b");
    for (int i = 0; i < 3; i++) {
        auto* f = new ShortLived;
        Links::Linka(&a, f);
        Links::Linka(&b, f);
    }
    Links::Deleted(&a);
    EXPECT_EQ(Links::GetOtro(&b), nullptr);
    EXPECT_EQ(b.unlinked.size(), 3u);
}

TEST(Links, AFileClosesWhenItsDeviceGoesButNotOneFromTheWeb) {
    struct Opened : TElementoGPS {
        explicit Opened(const char* name) : TElementoGPS(OBJ_Track, nullptr) { nombre = name; }
        bool IsFile() const override { return true; }
        bool UnLoad() override { return closed = true; }
        bool closed = false;
    } onDevice("/media/gone/a.gpx"), fromWeb("https://example.org/a.gpx");
    TestElement folder("folder");
    for (Opened* each : {&onDevice, &fromWeb}) Links::Linka(&folder, each);
    Links::Deleted(&folder);
    EXPECT_TRUE(onDevice.closed);
    EXPECT_FALSE(fromWeb.closed);
}

TEST(Numbers, PassToTheCopyThatTakesTheElementsPlace) {
    auto a = std::make_unique<TestElement>("a");
    const ElementNumber n = NumberOfElement(a.get());
    EXPECT_EQ(NumberOfElement(a.get()), n);
    EXPECT_EQ(NumberedElement(n), a.get());
    // A number outlives its element and then leads to nullptr, not to a dangling pointer.
    // PassNumber binds it to the copy, which answers to it from then on.
    a.reset();
    EXPECT_EQ(NumberedElement(n), nullptr);
    TestElement copia("a");
    PassNumber(n, copia);
    EXPECT_EQ(NumberedElement(n), &copia);
    EXPECT_EQ(NumberOfElement(&copia), n);
    EXPECT_EQ(NumberOfElement(nullptr), 0u);
    EXPECT_EQ(NumberedElement(0), nullptr);
}

TEST(Singletons, EndWithTheProgram) {
    TestElement shown("shown"), otro("other");
    struct Panel : TElementoGPS_Singleton {
        const TElementoGPS* dentro = nullptr;
        bool Busca_Elemento_GPS(const TElementoGPS& e) const override { return &e == dentro; }
    };
    auto* a = new Panel;
    auto* b = new Panel;
    a->SetPadre(&shown);
    // otro isn't a singleton; it is found because b answers for it through Busca_Elemento_GPS.
    // Being the parent of one, as shown is, doesn't count.
    b->dentro = &otro;
    for (const TElementoGPS* e : {(const TElementoGPS*)a, (const TElementoGPS*)b, (const TElementoGPS*)&otro})
        EXPECT_TRUE(Singletons_Verifica_Objeto(e));
    EXPECT_FALSE(Singletons_Verifica_Objeto(&shown));
    EXPECT_FALSE(Singletons_Verifica_Objeto(nullptr));
    Singletons_DeleteAll();
    EXPECT_TRUE(shown.destroyed.empty());
    EXPECT_FALSE(Singletons_Verifica_Objeto(&otro));
}

TEST(Garbage, DeletesAfterThirtySeconds) {
    TestElement witness("t");
    double now = 1000;
    TGarbage_TElementoGPS garbage;
    // The test sets the time, in milliseconds. a and b are pushed at 1000 and go once more than
    // 30000 have passed: at 31000 they stay, at 31001 they are due. c came at 1010 and stays to
    // the end. The second push of a isn't counted.
    garbage.Clock = [&] { return now; };
    auto* a = new TestElement("a", &witness);
    auto* b = new TestElement("b", &witness);
    auto* c = new TestElement("c", &witness);
    garbage.Push(*a);
    garbage.Push(*a);
    garbage.Push(*b);
    now += 10;
    garbage.Push(*c);
    now = 31000;
    garbage.TimerBeat();
    EXPECT_EQ(garbage.Numero(), 3);
    now = 31001;
    {
        // Even a read block keeps a from being deleted, though it is due. The first beat after the
        // block ends takes it and leaves c.
        const TThreadBlockElem blocked(*a, false);
        garbage.TimerBeat();
        EXPECT_EQ(witness.destroyed, std::vector<const TElementoGPS*>{b});
    }
    garbage.TimerBeat();
    EXPECT_EQ(garbage.Numero(), 1);
}

// Asks for a block on another thread; false when it isn't had within 50 ms.
bool PassOn(const TElementoGPS& e, bool write, std::thread& thread) {
    // Shared with the thread, which may set it after this function has returned. e is only
    // referred to, so the caller keeps it alive until the thread is joined.
    auto ready = std::make_shared<std::atomic<bool>>(false);
    thread = std::thread([&e, write, ready] {
        const TThreadBlockElem b(e, write);
        *ready = true;
    });
    for (int i = 0; i < 50 && !*ready; i++) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return *ready;
}

TEST(Bloqueo, ManyReadOneWrites) {
    const struct {
        bool held, asks, passes;
    } cases[] = {{false, false, true}, {false, true, false}, {true, false, false}, {true, true, false}};
    for (const auto& c : cases) {
        TestElement e("e");
        std::thread thread;
        {
            const TThreadBlockElem mine(e, c.held);
            const TThreadBlockElem again(e, true);  // never waits for itself
            EXPECT_TRUE(TThreadBlockElem::IsBlocked(e));
        }
        {
            const TThreadBlockElem mine(e, c.held);
            EXPECT_EQ(PassOn(e, c.asks, thread), c.passes) << c.held << c.asks;
        }
        // Joined only after mine is released: in the cases that don't pass, the thread is still
        // waiting for it.
        thread.join();
        EXPECT_FALSE(TThreadBlockElem::IsBlocked(e));
    }
}

TEST(Bloqueo, AReaderWhoWantsToWriteWaitsForOtherReaders) {
    TestElement e("e");
    std::atomic<int> paso = 0;
    std::thread otro([&] {
        const TThreadBlockElem b(e, false);
        paso = 1;
        while (paso == 1) std::this_thread::yield();
        std::this_thread::sleep_for(std::chrono::milliseconds(30));
        paso = 3;
    });
    while (!paso) std::this_thread::yield();
    const TThreadBlockElem leo(e, false);
    paso = 2;
    // Both threads are reading, so this waits until otro lets go. otro sets paso to 3 just before
    // that; a lower value would mean that writing began beside a reader.
    const TThreadBlockElem writing(e, true);
    EXPECT_EQ(paso, 3);
    otro.join();
}

TEST(Bloqueo, AfterALongWaitTheElementIsTaken) {
    // Shortened so that the takeover comes after 100 ms, and put back below because WaitMs is
    // shared by all blocks.
    const int wait = std::exchange(TThreadBlockElem::WaitMs, 100);
    std::vector<std::pair<int, std::string>> avisos;
    CallbackWarningsVarnoGPS.Func = [&](int codigo, const char* texto, int) {
        avisos.push_back({codigo, texto});
    };
    TestElement e("e", nullptr, OBJ_Track);
    auto old = std::make_unique<TThreadBlockElem>(e, true, "old");
    std::thread otro([&] {
        const TThreadBlockElem b(e, false, "reader");
        // The reader has waited in vain and taken the element over, so the late end of old must
        // not release the block that replaced it. The nblw=1 in the warning is old's write block.
        old.reset();  // holds nothing any more: the reader's block stays
        EXPECT_TRUE(TThreadBlockElem::IsBlocked(e));
    });
    otro.join();
    CallbackWarningsVarnoGPS.Func = nullptr;
    TThreadBlockElem::WaitMs = wait;
    EXPECT_FALSE(TThreadBlockElem::IsBlocked(e));
    ASSERT_EQ(avisos.size(), 1u);
    EXPECT_EQ(avisos[0].first, 13002);
    EXPECT_EQ(avisos[0].second, "Block R error in TThreadBlockElem nblw=1 nblr=0\r\n typ=0 deb=reader");
}

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
TEST(MainThread, AnotherOneIsStoppedUnlessItHoldsTheMainOneUp) {
    TestElement e("e");
    std::thread([&] {
        // Another thread may ask for numbers while it holds ShownData. Without it the check ends
        // the process, which the death test below expects.
        const std::lock_guard held(ShownData);
        EXPECT_GT(NumberOfElement(&e), 0u);
    }).join();
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_DEATH(std::thread([&] { NumberOfElement(&e); }).join(), "belongs to the main thread");
}
#endif

TEST(Stream, ANestedOneKeepsTheForm) {
    TFicheroZKV f;
    TFicheroStreamElementoGPS s(f);
    s.formato = 2;
    s.version = 7;
    s.opciones = "/x";
    s.error = "e";
    s.nom_fitx = "n";
    s.datum = 3;
    // The copy takes over the file and the form, not the state of the work: error, nom_fitx and
    // datum start afresh.
    const TFicheroStreamElementoGPS t(s);
    EXPECT_TRUE(t.fichero == &f && t.formato == 2 && t.version == 7 && t.opciones == s.opciones);
    EXPECT_TRUE(!t.error.strlen() && !t.nom_fitx.strlen() && t.datum == 0);
}

}  // namespace
