#pragma once
#include <condition_variable>
#include <functional>
#include <list>
#include <mutex>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "maps/raster/TCacheCeldas_BASE.h"

class CellRead;
class TCeldaRaster_GENERAL;
class TVisorGrandesBitmaps;

// The one cache of the cells of all open raster images, and the threads that read them.
//
// Cells are found by hash and leave by their last use, once the setting "Maximum_MegaRAM_Cache_Maps_v25" is
// nearly reached; no operation of a picture depends on how many there are. Missing ones are read newest
// request first, and not at all when nobody has asked for them lately. Sources are read without the lock.
class TCacheCeldas_GENERAL : public TCacheCeldas_BASE {
public:
    TCacheCeldas_GENERAL();
    ~TCacheCeldas_GENERAL() override;

    TCeldaRaster_BASE* Busca_o_Crea(TLevelRaster_BASE& level, int y, int x, TParamsSubTDib& params,
                                    TBlockerCelda& blocker) override;
    TCeldaRaster_BASE* Busca(TLevelRaster_BASE& level, int y, int x, TBlockerCelda& blocker,
                             bool refresh) override;
    void OrdenFinCapa(TLevelRaster_BASE& level) override;
    void VaciaCapa(TLevelRaster_BASE& level) override;
    void ResetFiltro(const TVisorVarnoGPSFormat_BASE& viewer) override;
    void Purge_Error_Cells() override;

    // For the textures of vector maps: a level of the image of that file name, once one of its cells is here,
    // and a read cell of it or, counted in `levelsUp`, of a coarser one.
    TLevelRaster_BASE* Busca_Capa_Nom(const char* name, int levelNumber);
    TCeldaRaster_BASE* Busca_Celda_T(TLevelRaster_BASE& level, int& levelsUp, int y, int x,
                                     TBlockerCelda& blocker, bool refresh);

    void Vacia(bool keepBusy);
    void Cierra();         // stops the readers, and waits for them
    void Cierra_OpenGL();  // on the painting thread
    void SetCallbackNewCell(void (*callback)(void*), void* data);
    // Called on a reader's thread when failed cells may be tried again: who paints them then asks for them.
    void SetCallbackRetry(std::function<void()> callback);

    long long Memoria_Usada() const { return memory_; }
    size_t CellCount() const;
    bool isBusy() const;
    bool isDownloadsOk() const;
    void Get_Debug_Status(DString& text) const;
    DString GetStatusString() const;

    // A cell that a server failed to give is asked for again after that time, and then less and less often.
    std::atomic<unsigned> firstRetryMs = 4000;
    std::atomic<int> celdas_leidas = 0;   // reads begun on threads
    std::atomic<int> tiempo_lectura = 0;  // milliseconds of the last one

private:
    friend class TCeldaRaster_GENERAL;
    using Cell = TCeldaRaster_GENERAL;
    using Lock = std::unique_lock<std::mutex>;
    class ReaderThread;

    // Threads and the cells that wait for them, the newest request first.
    struct Readers {
        const char* name;
        unsigned maxWaitMs;  // a cell that wasn't asked for since then is left alone
        int allowed = 0, active = 0;
        std::list<Cell*> queue;
        std::vector<std::unique_ptr<ReaderThread>> threads;
        std::condition_variable work;
    };
    struct LevelCells {
        TLevelRaster_BASE* level = nullptr;
        std::unordered_map<uint64_t, std::unique_ptr<Cell>> cells;
    };

    // All these are called under the lock.
    Cell* Find(const TLevelRaster_BASE& level, int y, int x);
    Cell& Anyade(TLevelRaster_BASE& level, int y, int x);
    void Touch(Cell& cell);
    void Remove(Cell& cell);
    std::vector<Cell*> CellsOf(const TLevelRaster_BASE& level);
    void Descarga_Antiguo();
    void PurgeFailed();
    void Enqueue(Cell& cell);
    void Dequeue(Cell& cell);
    bool CanRead(const Cell& cell) const;
    Cell* Busca_Mas_Reciente_Flag_Threaded(Readers& readers);
    bool ReadNow(Lock& lock, Cell& cell, TParamsSubTDib& params);
    void Lee_Raster(Lock& lock, Cell& cell, TMonitorProc& monitor);
    void Publish(Cell& cell, CellRead& read);
    const Cell* OldestRead() const;

    void Serve(Readers& readers, const std::atomic<bool>& stop);
    void WaitForWork(Lock& lock, Readers& readers);
    void AnnounceNewCell();

    mutable std::mutex crit;
    std::unordered_map<unsigned, LevelCells> levels_;  // by `id_level`
    std::list<Cell*> byUse_;                           // the last used first
    std::unordered_set<Cell*> failed_, beingRead_;
    std::vector<std::unique_ptr<Cell>> dropped_;                   // no longer found, but still held
    std::unordered_set<const TVisorGrandesBitmaps*> busySources_;  // that take one read at a time
    std::atomic<long long> memory_ = 0;
    std::condition_variable readEnded_;
    Readers local_, remote_;
    unsigned tick_purga = 0;
    bool avisado_exceso = false, warnedFull_ = false;

    std::mutex callbackLock_;
    void (*callback_nueva_celda)(void*) = nullptr;
    void* user_data = nullptr;
    std::function<void()> retry_;
};

extern TCacheCeldas_GENERAL& _CacheCeldas_GENERAL;

inline TLevelRaster_BASE* Cache_Busca_Capa(const char* name, int levelNumber) {
    return _CacheCeldas_GENERAL.Busca_Capa_Nom(name, levelNumber);
}
inline TCeldaRaster_BASE* Cache_Busca_Celda(TLevelRaster_BASE& level, int& levelsUp, int y, int x,
                                            TBlockerCelda& blocker, bool refresh) {
    return _CacheCeldas_GENERAL.Busca_Celda_T(level, levelsUp, y, x, blocker, refresh);
}
