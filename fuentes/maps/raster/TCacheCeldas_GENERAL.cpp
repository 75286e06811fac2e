/*
 * Keeps the cells of raster levels in memory, has them read by background threads or by the
 * caller, and evicts those unused for longest when memory runs short. A request finds or makes a
 * cell and queues it; a reader takes it, reads it with the lock given up, publishes the image and
 * announces it. Viewers with a thread limit go to the remote readers, the others to the local
 * ones. One lock, `crit`, guards the cells, lists and queues; the callbacks have their own.
 */
#include "maps/raster/TCacheCeldas_GENERAL.h"

#include <chrono>

#include "base/TMonitorProc.h"
#include "base/TRegistra.h"
#include "base/threads/Parallel.h"
#include "base/threads/TThreadZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "maps/raster/CellRead.h"
#include "maps/raster/TLevelRaster_BASE.h"
#include "maps/raster/TVisorVarnoGPSFormat_BASE.h"
#include "settings/TConfig.h"

// Never destroyed: images may outlive main.
TCacheCeldas_GENERAL& _CacheCeldas_GENERAL = *new TCacheCeldas_GENERAL;

namespace {

constexpr unsigned kLocalWaitMs = 1000, kRemoteWaitMs = 10000, kPurgeEveryMs = 120000;
constexpr unsigned kRecentUseMs = 1000, kSlowDownloadMs = 10000;
constexpr int kRemoteReaders = 10, kBelowNormalPriority = 2, kMaxTextureLevelsUp = 4;
constexpr double kEvictFrom = 0.9, kEvictDownTo = 0.9 * 1.2;  // of the setting
constexpr auto kCancelPoll = std::chrono::milliseconds(100);
constexpr int kWarningCannotEvict = 1009, kWarningOverCached = 1080;

// The row is the high half: y 2, x 5 gives 0x0000000200000005. The cast to 32 bits keeps the sign
// of a negative x out of the row.
uint64_t Key(int y, int x) { return uint64_t(uint32_t(y)) << 32 | uint32_t(x); }

// Wider than the test that picks the readers: a viewer with a disk cache counts as remote here
// even if the local threads read its cells.
bool IsRemote(const TVisorVarnoGPSFormat_BASE& viewer) {
    return viewer.max_threads > 0 || viewer.usa_cache_disco ||
           (viewer.fuente && viewer.fuente->ModoChartRemoto());
}

// Those of charts that turn their lettering with the view; the others stand for "any".
bool IsColourLetter(char mode) { return mode != ' ' && mode != '*'; }

void Warn(int code, const char* text) {
    RegistraComun(text, true);
    Warning_VarnoGPS(code, text, 1);
}

}  // namespace

// A cell with its place in the cache. All but the atomic members change under the cache's lock.
class TCeldaRaster_GENERAL : public TCeldaRaster_BASE {
public:
    TCeldaRaster_GENERAL(TCacheCeldas_GENERAL& cache, TLevelRaster_BASE& level, int y, int x)
        : TCeldaRaster_BASE(level.visor, &level, x, y), idLevel(level.id_level), cache_(cache) {
        AddMemory(sizeof *this);
    }
    ~TCeldaRaster_GENERAL() override { cache_.memory_ -= Memory_Used(); }

    bool EsperandoThread() const override { return pendiente; }
    void GetPorcentajeDescarga(float& fraction, DString& text) const override {
        constexpr float kLeast = 0.02f, kMost = 0.97f, kMarginMs = 500, kFirstGuessMs = 4000;
        const std::lock_guard lock(cache_.crit);
        const int last = cache_.tiempo_lectura;
        const float expected = last ? float(last) + kMarginMs : kFirstGuessMs;
        text = texto_estado;
        // After a last read of 1500 ms, 2000 are expected, so 500 ms into the next one the
        // fraction is 0.25. It stays below 1 until the read ends.
        fraction = monitor     ? std::clamp(float(GetTickCount() - tick_inicio) / expected, kLeast, kMost)
                   : pendiente ? kLeast
                               : 1;
    }
    using TCeldaRaster_BASE::AddMemory;

    const unsigned idLevel;
    std::atomic<bool> pendiente = true;  // neither read nor failed
    TMonitorProc* monitor = nullptr;     // while it is being read
    bool dropped = false;                // its viewer and level may be gone
    char modo_pedido = ' ';
    DString texto_estado;
    unsigned tick_uso = 0, requestTick = 0, tick_inicio = 0;
    unsigned retryTick = 0;      // when it may be read again after a failure
    int failures = 0;            // one after the other
    bool retryAnnounced = true;  // or there is nothing to announce
    // With its own places a cell is moved or erased without a search. `placeInQueue` means
    // something only while `queuedIn` is set.
    std::list<TCeldaRaster_GENERAL*>::iterator placeByUse, placeInQueue;
    TCacheCeldas_GENERAL::Readers* queuedIn = nullptr;

private:
    void MemoryChanged(long long bytes) override { cache_.memory_ += bytes; }

    TCacheCeldas_GENERAL& cache_;
};

class TCacheCeldas_GENERAL::ReaderThread : public TThreadZKV {
public:
    ReaderThread(TCacheCeldas_GENERAL& cache, Readers& readers)
        : TThreadZKV(readers.name), cache_(cache), readers_(readers) {}
    // Waits here, while the members that Run uses still exist.
    ~ReaderThread() override { WaitForEnd(); }
    void Run() override { cache_.Serve(readers_, Parar); }

private:
    TCacheCeldas_GENERAL& cache_;
    Readers& readers_;
};

TCacheCeldas_GENERAL::TCacheCeldas_GENERAL() {
    local_.name = "TThreadCacheGlobal", local_.maxWaitMs = kLocalWaitMs;
    remote_.name = "TThreadCacheCelda", remote_.maxWaitMs = kRemoteWaitMs;
}

TCacheCeldas_GENERAL::~TCacheCeldas_GENERAL() {
    // The threads end first, as they may be at work on a cell. The cells go next, while `memory_`,
    // which their destructors change, is still there.
    Cierra();
    levels_.clear();
    dropped_.clear();
}

// ---- The cells

TCeldaRaster_GENERAL* TCacheCeldas_GENERAL::Find(const TLevelRaster_BASE& level, int y, int x) {
    const auto ofLevel = levels_.find(level.id_level);
    if (ofLevel == levels_.end()) return nullptr;
    const auto found = ofLevel->second.cells.find(Key(y, x));
    return found == ofLevel->second.cells.end() ? nullptr : found->second.get();
}

// There must be no cell at this place yet: it would be destroyed while the list by use still
// pointed to it.
TCeldaRaster_GENERAL& TCacheCeldas_GENERAL::Anyade(TLevelRaster_BASE& level, int y, int x) {
    LevelCells& ofLevel = levels_[level.id_level];
    ofLevel.level = &level;
    Cell& cell = *(ofLevel.cells[Key(y, x)] = std::make_unique<Cell>(*this, level, y, x));
    cell.placeByUse = byUse_.insert(byUse_.begin(), &cell);
    return cell;
}

void TCacheCeldas_GENERAL::Touch(Cell& cell) {
    cell.tick_uso = GetTickCount();
    byUse_.splice(byUse_.begin(), byUse_, cell.placeByUse);
}

// Takes the cell out of all the cache searches. One in use, if only by its reader, lives on in
// `dropped_` until a sweep finds it free; any other is destroyed on return, so the caller must not
// touch it again.
void TCacheCeldas_GENERAL::Remove(Cell& cell) {
    if (cell.dropped) return;
    cell.dropped = true;
    if (cell.monitor) cell.monitor->Cancelar();
    Dequeue(cell);
    failed_.erase(&cell);
    byUse_.erase(cell.placeByUse);

    const auto ofLevel = levels_.find(cell.idLevel);
    auto node = ofLevel->second.cells.extract(Key(cell.cy, cell.cx));
    if (ofLevel->second.cells.empty()) levels_.erase(ofLevel);
    if (cell.InUse()) dropped_.push_back(std::move(node.mapped()));
}

// A copy, because Remove changes the map, and may erase the level's entry, while the caller goes
// through the cells.
std::vector<TCeldaRaster_GENERAL*> TCacheCeldas_GENERAL::CellsOf(const TLevelRaster_BASE& level) {
    std::vector<Cell*> cells;
    if (const auto ofLevel = levels_.find(level.id_level); ofLevel != levels_.end())
        for (const auto& [key, cell] : ofLevel->second.cells) cells.push_back(cell.get());
    return cells;
}

TCeldaRaster_BASE* TCacheCeldas_GENERAL::Busca(TLevelRaster_BASE& level, int y, int x, TBlockerCelda& blocker,
                                               bool refresh) {
    const Lock lock(crit);
    Cell* cell = Find(level, y, x);
    if (cell && refresh) Touch(*cell);
    // Held before the lock is given up, or another thread could evict the cell before the caller
    // gets it.
    blocker.Block(cell);
    return cell;
}

TCeldaRaster_BASE* TCacheCeldas_GENERAL::Busca_o_Crea(TLevelRaster_BASE& level, int y, int x,
                                                      TParamsSubTDib& params, TBlockerCelda& blocker) {
    if (params.solo_buscar) return Busca(level, y, x, blocker, true);
    if (y < 0 || x < 0 || y >= level.ncells_y || x >= level.ncells_x) return nullptr;

    Lock lock(crit);
    Cell* cell = Find(level, y, x);
    if (cell && IsColourLetter(params.modo_color) && IsColourLetter(cell->modo_pedido) &&
        params.modo_color != cell->modo_pedido) {
        Remove(*cell);
        cell = nullptr;
    }
    if (!cell) {
        cell = &Anyade(level, y, x);
        cell->modo_pedido = params.modo_color;
    }
    Touch(*cell);
    blocker.Block(cell);
    // Touch has just set `tick_uso` to now. The signed difference survives the wrap of the tick
    // count: 5 minus 0xFFFFFFFB gives 10, so the time has come.
    if (cell->failures > 0 && !cell->pendiente && int(cell->tick_uso - cell->retryTick) >= 0) {
        failed_.erase(cell);
        cell->pendiente = true;
    }
    if (!cell->pendiente) return cell;

    if (params.multithread && level.visor->usa_threads) {
        if (!cell->monitor) Enqueue(*cell);
        return cell;
    }
    if (ReadNow(lock, *cell, params)) return cell;
    params.texto_estado = cell->texto_estado;
    blocker.UnBlock();
    // A cancel or a local failure counts no `failures`, so the cell goes and the next request
    // starts afresh.
    if (!cell->InUse() && !cell->failures) Remove(*cell);  // a server is asked again only after a while
    return nullptr;
}

void TCacheCeldas_GENERAL::Descarga_Antiguo() {
    // Giving a cell back only lowers its count, so those dropped while in use wait for a sweep
    // like this one.
    std::erase_if(dropped_, [](const auto& cell) { return !cell->InUse(); });
    const unsigned now = GetTickCount();
    if (now - tick_purga > kPurgeEveryMs) {
        tick_purga = now;
        PurgeFailed();
    }

    const double setting = Config->Mapa.Maximum_MegaRAM_Cache_Maps_v25 * double(1 << 20);
    // A setting of 0 or less means no limit, and a lone cell is kept whatever its size.
    if (setting <= 0 || byUse_.size() < 2 || double(memory_) <= setting * kEvictFrom) return;
    bool evicted = false, tooRecent = false;
    // Starts with the cell unused for longest. `next` is the node after the one looked at, which
    // Remove leaves valid, so after a removal std::prev already gives the next candidate; only a
    // cell in use needs the step.
    for (auto next = byUse_.end(); next != byUse_.begin();) {
        Cell& cell = **std::prev(next);
        if (cell.InUse()) {
            --next;
            continue;
        }
        tooRecent |= now - cell.tick_uso < kRecentUseMs && cell.requestTick;
        evicted |= cell.leida;  // one that was never read frees next to nothing
        Remove(cell);
        // With a setting of 100 MB, a call that finds 95 stops after the first read cell it
        // removes; one that finds 120 goes on down to 108.
        if (evicted && double(memory_) <= setting * kEvictDownTo) break;
    }
    if (tooRecent && !std::exchange(avisado_exceso, true)) Warn(kWarningOverCached, "Raster Over-Cached");
    if (!evicted && !warnedFull_)
        Warn(kWarningCannotEvict, "TCacheCeldas_GENERAL::Descarga_Antiguo : no puede descargar!");
    warnedFull_ = !evicted;
}

// Only marks the cells as still to be read; the next request queues them. `failures` stays, so
// another failure of a remote cell leads to a longer wait, not the first one again.
void TCacheCeldas_GENERAL::PurgeFailed() {
    for (Cell* cell : std::exchange(failed_, {})) cell->pendiente = true;
}

void TCacheCeldas_GENERAL::Purge_Error_Cells() {
    const Lock lock(crit);
    PurgeFailed();
}

// The cells stay in the cache and pending, so a later request has them read after all.
void TCacheCeldas_GENERAL::OrdenFinCapa(TLevelRaster_BASE& level) {
    const Lock lock(crit);
    for (Cell* cell : CellsOf(level)) {
        Dequeue(*cell);
        if (cell->monitor) cell->monitor->Cancelar();
    }
}

void TCacheCeldas_GENERAL::VaciaCapa(TLevelRaster_BASE& level) {
    const bool remote = IsRemote(*level.visor);
    Lock lock(crit);
    for (Cell* cell : CellsOf(level)) Remove(*cell);
    // A local source may read from memory that goes with the viewer.
    const auto ofLevel = [&](const Cell* cell) { return cell->idLevel == level.id_level; };
    // Remove has cancelled these reads. The wait gives up the lock, which the readers need to
    // finish and to signal `readEnded_`.
    if (!remote) readEnded_.wait(lock, [&] { return std::ranges::none_of(beingRead_, ofLevel); });
    std::erase_if(dropped_, [](const auto& cell) { return !cell->InUse(); });
}

void TCacheCeldas_GENERAL::Vacia(bool keepBusy) {
    const Lock lock(crit);
    for (Cell* cell : std::vector(byUse_.begin(), byUse_.end()))
        if (!keepBusy || !cell->InUse()) Remove(*cell);
}

void TCacheCeldas_GENERAL::ResetFiltro(const TVisorVarnoGPSFormat_BASE& viewer) {
    const Lock lock(crit);
    for (auto& [id, ofLevel] : levels_)
        if (ofLevel.level->visor == &viewer)
            for (auto& [key, cell] : ofLevel.cells) cell->ResetFiltro();
}

void TCacheCeldas_GENERAL::Cierra_OpenGL() {
    const Lock lock(crit);
    for (Cell* cell : byUse_) cell->Cierra_OpenGL();
}

TLevelRaster_BASE* TCacheCeldas_GENERAL::Busca_Capa_Nom(const char* name, int levelNumber) {
    const Lock lock(crit);
    for (const auto& [id, ofLevel] : levels_) {
        TLevelRaster_BASE* level = ofLevel.level;
        if (level->visor->nombre.nom_fitx_ext() != name) continue;
        // Numbers grow towards the coarser levels: from 3 to 1 takes two steps along `hija`. A
        // number beyond either end gives null.
        while (level && level->num_level != levelNumber)
            level = levelNumber < level->num_level ? level->hija : level->madre;
        return level;
    }
    return nullptr;
}

TCeldaRaster_BASE* TCacheCeldas_GENERAL::Busca_Celda_T(TLevelRaster_BASE& first, int& levelsUp, int y, int x,
                                                       TBlockerCelda& blocker, bool refresh) {
    // Two levels up, row 13, column 6 lies in cell 3, 1. `levelsUp` counts on from the caller's
    // value, and the search ends once it is above 4.
    for (TLevelRaster_BASE* level = &first; level && levelsUp <= kMaxTextureLevelsUp;
         level = level->madre, levelsUp++, y >>= 1, x >>= 1) {
        if (TCeldaRaster_BASE* cell = Busca(*level, y, x, blocker, refresh); cell && cell->leida) return cell;
        blocker.UnBlock();
    }
    return nullptr;
}

// ---- Reading

void TCacheCeldas_GENERAL::Enqueue(Cell& cell) {
    const int limit = cell.visor->max_threads;
    Readers& readers = limit > 0 ? remote_ : local_;
    // Asking again renews the tick and moves the cell to the front, so what is still wanted is
    // read first and the rest ages at the back.
    cell.requestTick = cell.tick_uso;
    if (cell.queuedIn)
        readers.queue.splice(readers.queue.begin(), readers.queue, cell.placeInQueue);
    else
        cell.placeInQueue = readers.queue.insert(readers.queue.begin(), &cell);
    cell.queuedIn = &readers;

    static const int kLocalReaders = std::max(WorkerCount(), 2);
    // A remote limit of 2 allows two reads at once until the first one ends, when Serve raises it
    // to 10. Idle readers set it back to 0, so the next burst starts low again.
    readers.allowed = limit > 0 ? std::max(readers.allowed, limit) : kLocalReaders;
    const size_t most = size_t(limit > 0 ? std::max(limit, kRemoteReaders) : kLocalReaders);
    // With 3 cells queued and 2 being read, threads are added up to 5, but never beyond `most`.
    if (readers.threads.size() < std::min(most, readers.queue.size() + size_t(readers.active))) {
        auto thread = std::make_unique<ReaderThread>(*this, readers);
        if (limit <= 0) thread->SetPriority(kBelowNormalPriority);
        if (thread->Start()) readers.threads.push_back(std::move(thread));
    }
    readers.work.notify_one();
}

void TCacheCeldas_GENERAL::Dequeue(Cell& cell) {
    if (cell.queuedIn) std::exchange(cell.queuedIn, nullptr)->queue.erase(cell.placeInQueue);
}

// While a source that takes one read at a time is busy, its other cells are passed over and those
// of other sources go on.
bool TCacheCeldas_GENERAL::CanRead(const Cell& cell) const {
    return !cell.monitor && !busySources_.contains(cell.visor->fuente.get());
}

// Requests are in order of age, the oldest at the back, so dropping the expired can stop at the
// first recent one. Dropped ones stay pending and are queued again when asked for. The latest that
// can be read wins, which need not be the front one.
TCeldaRaster_GENERAL* TCacheCeldas_GENERAL::Busca_Mas_Reciente_Flag_Threaded(Readers& readers) {
    const unsigned now = GetTickCount();
    while (!readers.queue.empty() && now - readers.queue.back()->requestTick > readers.maxWaitMs)
        Dequeue(*readers.queue.back());
    if (readers.active >= readers.allowed) return nullptr;
    const auto found = std::ranges::find_if(readers.queue, [&](const Cell* cell) { return CanRead(*cell); });
    return found == readers.queue.end() ? nullptr : *found;
}

// The lock is held except while waiting, reading and calling back. Cierra sets `stop` under it
// before waking the threads, so a reader can't miss the signal between its look at `stop` and its
// wait.
void TCacheCeldas_GENERAL::Serve(Readers& readers, const std::atomic<bool>& stop) {
    Lock lock(crit);
    while (!stop) {
        Cell* cell = Busca_Mas_Reciente_Flag_Threaded(readers);
        if (!cell) {
            if (!readers.active && readers.queue.empty()) readers.allowed = 0;
            WaitForWork(lock, readers);
            continue;
        }
        readers.active++;
        celdas_leidas++;
        const unsigned start = GetTickCount();
        {
            TMonitorProc monitor;
            // If the cell is removed during the read, this hold sends it to `dropped_` instead of
            // having it destroyed.
            const TBlockerCelda blocker(cell);
            Lee_Raster(lock, *cell, monitor);
        }
        tiempo_lectura = int(GetTickCount() - start);
        if (&readers == &remote_) {  // a server that answers gets more requests at once
            readers.allowed = std::max(readers.allowed, kRemoteReaders);
            readers.work.notify_all();
        }
        // The callback runs without `crit`, so it may call the cache. The reader counts as active
        // until it returns, and isBusy says so.
        lock.unlock();
        AnnounceNewCell();
        lock.lock();
        readers.active--;
    }
}

// When failed cells may be tried again, the picture is painted anew, and asks for those that are in sight.
void TCacheCeldas_GENERAL::WaitForWork(Lock& lock, Readers& readers) {
    const unsigned now = GetTickCount();
    int wait = INT_MAX;
    for (const Cell* cell : failed_)
        if (!cell->retryAnnounced && (cell->visor->max_threads > 0) == (&readers == &remote_))
            wait = std::min(wait, int(cell->retryTick - now));
    if (wait == INT_MAX) return readers.work.wait(lock);
    if (wait > 0) return void(readers.work.wait_for(lock, std::chrono::milliseconds(wait)));
    // All that are due are marked before the lock is given up, so one call serves them and no
    // other idle reader repeats it.
    for (Cell* cell : failed_)
        if (int(cell->retryTick - now) <= 0) cell->retryAnnounced = true;
    lock.unlock();
    {
        const std::lock_guard calling(callbackLock_);
        if (retry_) retry_();
    }
    lock.lock();
}

// On the caller's thread, unless another one is at it already.
bool TCacheCeldas_GENERAL::ReadNow(Lock& lock, Cell& cell, TParamsSubTDib& params) {
    // When another thread reads this cell or its source is busy, waits in steps of 100 ms so as to
    // notice a cancel. If the other thread has read the cell by then, the loop simply ends.
    while (cell.pendiente && !cell.dropped) {
        if (TMonitorProc::HayStop(params.monitor)) return false;
        if (CanRead(cell)) {
            TMonitorProcHijo monitor(params.monitor, 0);
            Lee_Raster(lock, cell, monitor);
            // One try only: a read cancelled from elsewhere, as by OrdenFinCapa, leaves the cell
            // pending, and the loop would start it over.
            break;
        }
        readEnded_.wait_for(lock, kCancelPoll);
        lock.unlock();
        TMonitorProc::Incre(params.monitor, 0);  // the window of who waits goes on
        lock.lock();
    }
    return cell.leida;
}

// The caller holds the cell. The lock is given up meanwhile. A cancelled read leaves the cell to be read.
void TCacheCeldas_GENERAL::Lee_Raster(Lock& lock, Cell& cell, TMonitorProc& monitor) {
    Dequeue(cell);
    cell.monitor = &monitor;
    cell.tick_inicio = GetTickCount();
    beingRead_.insert(&cell);
    // The read fills an image of its own, which Publish swaps into the cell under the lock, so
    // nobody sees a half-read one.
    CellRead read(cell, cell.modo_pedido);
    const TVisorGrandesBitmaps* source = read.source.get();
    const bool oneAtATime = cell.visor->max_threads <= 0 && !source->ReadsInParallel();
    if (oneAtATime) busySources_.insert(source);

    lock.unlock();
    bool succeeded;
    {
        TMonitorProcHijo forSource(&monitor, 0);  // which may start it anew without taking back a cancel
        succeeded = read.Run(forSource);
    }
    read.source = nullptr;  // perhaps the last owner
    lock.lock();

    cell.monitor = nullptr;
    beingRead_.erase(&cell);
    if (succeeded && !cell.dropped) {
        Publish(cell, read);
    } else if (!cell.dropped && !monitor.HayStop()) {
        cell.texto_estado = read.error;
        cell.pendiente = false;
        if (read.error != "Overzoom") failed_.insert(&cell);
        if (IsRemote(*cell.visor) && read.error != "Overzoom") {
            constexpr int kMostDoublings = 7;
            // With a `firstRetryMs` of 1000 the waits are 1000, 2000, 4000 and so on up to 128000
            // ms, where the shift stops at 7.
            cell.retryTick = GetTickCount() + (firstRetryMs << std::min(cell.failures++, kMostDoublings));
            cell.retryAnnounced = false;
        }
    }
    Descarga_Antiguo();
    readEnded_.notify_all();
    if (oneAtATime) {
        // The source may be gone by now; its address only serves as a key. The reader woken next
        // may have passed over its cells.
        busySources_.erase(source);
        local_.work.notify_one();
    }
}

void TCacheCeldas_GENERAL::Publish(Cell& cell, CellRead& read) {
    TVisorVarnoGPSFormat_BASE& viewer = *cell.visor;
    cell.dib.Swap(read.image);
    cell.dib.premultiplied = read.image.premultiplied;
    cell.pixelSize = read.pixelSize;
    cell.textura_directa = viewer.exp_ancho && cell.dib.Bits_Per_Pixel() == 16 &&
                           cell.dib.Width() == viewer.block_ancho &&
                           std::abs(cell.dib.Height()) == viewer.block_alto &&
                           cell.dib.LineSizeBytes() == 2 * viewer.block_ancho;
    cell.texto_estado = "";
    cell.failures = 0;
    cell.AddMemory(PixelBytes(cell.dib));
    if (read.fromSource) viewer.dato_fuente = read.sourceNumber;
    // Comes after the image, as painters look at `leida` without the lock. `pendiente` follows it,
    // or a cell just read would look failed for a moment.
    cell.leida = true;
    cell.pendiente = false;
}

void TCacheCeldas_GENERAL::Cierra() {
    // Declared before the lock so as to be destroyed after it: waiting with `crit` held would
    // block the threads, which need it to end.
    std::vector<std::unique_ptr<ReaderThread>> stopping;  // waits for them, after the lock is given up
    const Lock lock(crit);
    // This also cancels reads on callers' threads, which are not waited for.
    for (Cell* cell : beingRead_) cell->monitor->Cancelar();
    for (Readers* readers : {&local_, &remote_}) {
        while (!readers->queue.empty()) Dequeue(*readers->queue.front());
        for (auto& thread : std::exchange(readers->threads, {})) {
            thread->Parar = true;
            stopping.push_back(std::move(thread));
        }
        readers->work.notify_all();
    }
}

// Waits for a call that is under way, so once this returns the old callback and its data are no
// longer used.
void TCacheCeldas_GENERAL::SetCallbackNewCell(void (*callback)(void*), void* data) {
    const std::lock_guard lock(callbackLock_);
    callback_nueva_celda = callback;
    user_data = data;
}

void TCacheCeldas_GENERAL::SetCallbackRetry(std::function<void()> callback) {
    const std::lock_guard lock(callbackLock_);
    retry_ = std::move(callback);
}

void TCacheCeldas_GENERAL::AnnounceNewCell() {
    const std::lock_guard lock(callbackLock_);
    if (callback_nueva_celda) callback_nueva_celda(user_data);
}

// ---- How it is doing

size_t TCacheCeldas_GENERAL::CellCount() const {
    const Lock lock(crit);
    return byUse_.size();
}

bool TCacheCeldas_GENERAL::isBusy() const {
    const Lock lock(crit);
    return local_.active || remote_.active || !local_.queue.empty() || !remote_.queue.empty();
}

// The caller must hold the lock, for as long as it uses the cell. Ages are compared, not ticks, so
// a wrap of the tick count doesn't upset the order.
const TCeldaRaster_GENERAL* TCacheCeldas_GENERAL::OldestRead() const {
    const unsigned now = GetTickCount();
    const auto oldest =
        std::ranges::max_element(beingRead_, {}, [&](const Cell* cell) { return now - cell->tick_inicio; });
    return oldest == beingRead_.end() ? nullptr : *oldest;
}

bool TCacheCeldas_GENERAL::isDownloadsOk() const {
    const Lock lock(crit);
    const Cell* cell = OldestRead();
    return !cell || GetTickCount() - cell->tick_inicio < kSlowDownloadMs;
}

DString TCacheCeldas_GENERAL::GetStatusString() const {
    const Lock lock(crit);
    const Cell* cell = OldestRead();
    DString text = cell ? cell->monitor->Texto_Proceso(true) : DString();
    text.Saca_Espacios_AntesDespues();
    return text;
}

void TCacheCeldas_GENERAL::Get_Debug_Status(DString& text) const {
    constexpr unsigned kSecondsFromMs = 3000;
    // Fetched before the lock, as GetStatusString takes it itself; by the time the age is looked
    // up, another read may be the oldest.
    const DString process = GetStatusString();
    const Lock lock(crit);
    const Cell* cell = OldestRead();
    text = cell ? "Downloading.... " : "None...";
    if (!cell) return;
    const unsigned ms = GetTickCount() - cell->tick_inicio;
    if (ms >= kSecondsFromMs)
        text << ms / 1000 << "s";
    else
        text << ms << "ms";
    if (process.strlen()) text << "\r\n" << process;
}
