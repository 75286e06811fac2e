/*
 * Tests three helpers of the installer: calls that wait for BeatTimer, jobs run by
 * TDatosProcLentosD, and editions read from file names. Calls and jobs are judged by what they
 * leave behind, a string that grows beat by beat or the result and error of the task.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>

#include "base/Platform.h"
#include "install/Editions.h"
#include "install/TBasePostExecute.h"
#include "install/TDatosProcLentosD.h"

namespace {

using namespace downloader;

struct Poster : TBasePostExecute {
    using TBasePostExecute::PostExecuteF;
};

TEST(DeferredCalls, RunOneABeatInTheirOrder) {
    std::string ran;
    Poster poster;
    {
        // Destroyed before the first beat, so its call must not run: no x turns up below.
        Poster gone;
        gone.PostExecuteF([&] { ran += "x"; });
    }
    poster.PostExecuteF([&] { ran += "later"; }, 50);
    poster.PostExecuteF([&] {
        ran += "1";
        poster.PostExecuteF([&] { ran += "3"; });
    });
    poster.PostExecuteF([&] { ran += "2"; });
    // The 3 is posted while 1 runs and so queues behind 2. The fourth beat finds only the delayed
    // call, which isn't due yet.
    for (const char* expected : {"1", "12", "123", "123"}) {
        TBasePostExecute::BeatTimer();
        EXPECT_EQ(ran, expected);
    }
    Sleep(60);
    TBasePostExecute::BeatTimer();
    EXPECT_EQ(ran, "123later");
}

TEST(Jobs, EndWithTheirResultOrWhatTheyThrew) {
    const struct {
        Job job;
        const char* error;
    } cases[] = {{[](DString& error, TMonitorProc&) { return error = "done", true; }, "done"},
                 {[](DString&, TMonitorProc&) -> bool { throw DString("no disk"); },
                  "Exception TTPL::Execute no disk"},
                 {[](DString&, TMonitorProc&) -> bool { throw 1; }, "Undefined error in TTPL::Execute"}};
    for (const auto& c : cases) {
        const TDatosProcLentosD running(c.job);
        while (!running.monitor->Terminado) Sleep(1);
        EXPECT_STREQ(running.task->error, c.error);
        EXPECT_EQ(running.task->result, c.error == std::string("done"));
    }
    // The sleep far outlasts a test run, so the test ends only if the destructor breaks it off.
    TDatosProcLentosD endless([](DString&, TMonitorProc& monitor) { return monitor.Sleep(1 << 30); });
}

TEST(Editions, AreToldByTheirYear) {
    using namespace std::chrono;
    // Taken from the clock, so that the limits of 20 years back and 5 ahead move with it.
    const int now = int(year_month_day(floor<days>(system_clock::now())).year());
    const auto named = [](int year) { return "Alps_Topo_" + std::to_string(year) + ".vmap"; };
    for (const int year : {now - 20, now, now + 5}) {
        const auto edition = Edition::Of(named(year));
        ASSERT_TRUE(edition);
        EXPECT_EQ(edition->year, year);
        EXPECT_EQ(edition->map, "ALPS_TOPO.VMAP");
    }
    for (const std::string& name :
         {named(now - 21), named(now + 6), named(now) + ".zip", std::string("Alps2026.vmap"),
          std::string("Alps_26.vmap"), std::string("Alps_2026")})
        EXPECT_FALSE(Edition::Of(name)) << name;
}

}  // namespace
