#include "install/TBasePostExecute.h"

#include <vector>

#include "base/Platform.h"
#include "base/threads/TCriticalSectionZKV.h"

namespace downloader {

namespace {

struct TItemPostExec {
    const TBasePostExecute* poster;
    std::function<void()> call;
    double due;  // as GetTickCountAdvD counts
};

// In the order of posting.
struct TColaPostExecute {
    TCriticalSectionZKV lock;
    std::vector<TItemPostExec> items;
};

TColaPostExecute& Queue() {
    static TColaPostExecute& queue = *new TColaPostExecute;  // posters may outlive other globals
    return queue;
}

}  // namespace

TBasePostExecute::~TBasePostExecute() {
    const TCriticalSectionZKVEntra inside(Queue().lock);
    std::erase_if(Queue().items, [this](const TItemPostExec& item) { return item.poster == this; });
}

void TBasePostExecute::PostExecuteF(std::function<void()> call, int delayMs) {
    const double due = delayMs ? GetTickCountAdvD() + delayMs : 0;
    const TCriticalSectionZKVEntra inside(Queue().lock);
    Queue().items.push_back({this, std::move(call), due});
}

void TBasePostExecute::BeatTimer() {
    std::function<void()> call;
    {
        const TCriticalSectionZKVEntra inside(Queue().lock);
        auto& items = Queue().items;
        const auto isDue = [now = GetTickCountAdvD()](const TItemPostExec& item) { return item.due <= now; };
        const auto first = std::ranges::find_if(items, isDue);
        if (first == items.end()) return;
        call = std::move(first->call);
        items.erase(first);
    }
    call();
}

}  // namespace downloader
