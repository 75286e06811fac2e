// Threads: which one is the main one, their names and priorities.

#include <pthread.h>
#include <sys/resource.h>
#include <unistd.h>

#include <string>

#include "base/threads/TThreadZKV.h"

bool TThreadZKV::InMainThreadNow() { return gettid() == getpid(); }

void TThreadZKV::Prepara_Hilo(const char* nombre, bool lento) {
    constexpr int maximo_nombre = 15, amable = 5;
    pthread_setname_np(pthread_self(), std::string(nombre).substr(0, maximo_nombre).c_str());
    if (lento) setpriority(PRIO_PROCESS, id_t(gettid()), amable);
}
