/*
 * Checks calls that PostExecuteF queues for the event loop, and a timer that reports to the same
 * text. The Clock objects append what they are called with to the fixture's string, so its final
 * content shows which calls ran and in what order. The tests queue first, let the loop run through
 * Wait or WaitUntil, and only then compare.
 */
#include <thread>

#include "support/WithWindows.h"
#include "vcl/TTimer.h"

namespace {

class Clock : public TControl {
public:
    explicit Clock(std::string& out) : TControl(nullptr), out(out) {}
    void Note(void* data) { out += static_cast<const char*>(data); }
    // The inner loop delivers the note posted here before the closing bracket is written, which
    // gives "(d)" and not "()d".
    void Again(void* data) {
        out += "(";
        PostExecuteF(&Clock::Note, data);
        WithWindows::Wait();  // a loop inside the call, as a dialog has
        out += ")";
    }
    void Tick(TvclObject*) { out += "t"; }
    std::string& out;
};

void* D(const char* text) { return const_cast<char*>(text); }

class Deferred : public WithWindows {
protected:
    // Stands before poster, which keeps a reference to it.
    std::string out;
    Clock poster{out};
};

TEST_F(Deferred, RunInTheirOrderFromAnyThread) {
    constexpr int kLongAfter = 1000;
    poster.PostExecuteF(&Clock::Note, D("a"));
    std::thread([&] {
        for (const char* t : {"b", "c"}) poster.PostExecuteF(&Clock::Note, D(t), -5);
        // Queued before "d" but heard last, because of its delay; the -5 above counts as no delay.
        poster.PostExecuteF(&Clock::Note, D("z"), kLongAfter);
    }).join();
    poster.PostExecuteF(&Clock::Again, D("d"));
    EXPECT_EQ(out, "");
    EXPECT_TRUE(WaitUntil([&] { return out.ends_with("z"); }));
    EXPECT_EQ(out, "abc(d)z");
}

TEST_F(Deferred, GoWithTheirObjects) {
    auto target = std::make_unique<Clock>(out), other = std::make_unique<Clock>(out);
    poster.PostExecuteF(&Clock::Note, D("1"), 0, target.get());
    poster.PostExecuteF(&Clock::Note, D("2"), 1, target.get());
    // Here the poster ends while the fourth argument lives on; above it is the other way round.
    // Either end drops the call.
    other->PostExecuteF(&Clock::Note, D("3"), 0, &poster);
    poster.PostExecuteF(&Clock::Note, D("4"));
    target.reset();
    other.reset();
    Wait(100);
    EXPECT_EQ(out, "4");
}

TEST_F(Deferred, CancellingDropsTheDelayedOnes) {
    poster.PostExecuteF(&Clock::Note, D("a"), 1);
    poster.PostExecuteF(&Clock::Note, D("b"), 1);
    poster.PostExecuteF(&Clock::Note, D("c"));
    poster.CancelPostExecuteF();
    Wait(100);
    EXPECT_EQ(out, "c");
}

TEST_F(Deferred, ATimerTicksWhileItIsOn) {
    TTimer timer;
    timer.OnTimer.AddEvent_RunTime({&Clock::Tick, &poster});
    timer.Interval = 10;
    Wait(50);
    EXPECT_EQ(out, "");
    timer.Enabled = true;
    EXPECT_TRUE(WaitUntil([&] { return out.starts_with("ttt"); }));
    timer.Enabled = false;
    const size_t ticks = out.size();
    Wait(50);
    EXPECT_EQ(out.size(), ticks);

    // Creat takes its settings from DfmData, so the Interval of 10 gives way to 1000.
    timer.DfmData.Enabled = false;
    timer.Creat(nullptr);
    EXPECT_EQ(timer.Interval, 1000);
    EXPECT_FALSE(timer.IsRunning());
}

}  // namespace
