// Threads: which one is the main one, their names and priorities.

#include <pthread.h>
#include <sys/resource.h>
#include <unistd.h>

#include <string>

#include "base/threads/TThreadZKV.h"

bool TThreadZKV::InMainThreadNow() { return gettid() == getpid(); }

void TThreadZKV::PrepareThread(const char* name, bool slow) {
    constexpr int kMaxName = 15, kNice = 5;
    pthread_setname_np(pthread_self(), std::string(name).substr(0, kMaxName).c_str());
    if (slow) setpriority(PRIO_PROCESS, id_t(gettid()), kNice);
}
