/*
 * Tests what a sudden kill or a refused write leaves behind. Each round forks a writer, waits for
 * its start, lets it live for up to 20 ms, kills and reaps it, and only then checks.
 */
#include "support/KillWriter.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <random>

void KillWriterAtRandom(int rounds, const std::function<void()>& write, const std::function<void()>& check) {
    constexpr unsigned kLongestLifeMicroseconds = 20'000;
    std::mt19937 random(1);
    for (int round = 0; round < rounds; round++) {
        int started[2];
        ASSERT_EQ(pipe(started), 0);
        const pid_t child = fork();
        ASSERT_GE(child, 0);
        // Both processes run this: were the parent's copy left open, its read below would never
        // end.
        close(started[1]);
        while (!child) write();
        char nothing;
        EXPECT_EQ(read(started[0], &nothing, 1), 0);  // until the child has closed its end
        close(started[0]);
        usleep(random() % kLongestLifeMicroseconds);
        kill(child, SIGKILL);
        int status = 0;
        waitpid(child, &status, 0);
        EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL) << "the writer died by itself";
        check();
    }
}

static unsigned long SetFileLimit(unsigned long bytes) {
    rlimit limit{};
    getrlimit(RLIMIT_FSIZE, &limit);
    std::swap(limit.rlim_cur, bytes);
    setrlimit(RLIMIT_FSIZE, &limit);
    return bytes;
}

// Unless ignored, SIGXFSZ would end the process instead of letting the write fail.
FullDisk::FullDisk(unsigned long bytes) : formerLimit_(SetFileLimit(bytes)) { signal(SIGXFSZ, SIG_IGN); }

FullDisk::~FullDisk() { SetFileLimit(formerLimit_); }
