#pragma once
#include <functional>
#include <mutex>
#include <vector>

#include "files/TFicheroZKV.h"
#include "maps/raster/TVisorVarnoGPSFormat_BASE.h"
#include "maps/rmap/TCeldaRaster.h"

class FileTransaction;

// One level of an rmap file: where its table of cells stands.
struct TCapaRaster {
    int width = 0, height = 0;  // the height with the image's sign
    int ncells_x = 0, ncells_y = 0;
    long long pos_tabla_celdas = 0;
    int ultima_fila = -1;  // the last row of cells that was written from bands
};

// Reads and writes rmap files: one image of any size as levels of packed cells, with a text at the end. The
// bytes are described in docs/map-formats.md.
//
// Any number of threads may read cells at once. A new file is written by one thread, which packs its cells on
// all cores: InitCrea, then the pixels (RellenaBits, AnyadeBanda or AnyadeCelda), then Finaliza, which makes
// the missing levels. Only then does it take the place of an older file; given up earlier, it leaves none.
class TVisorVarnoGPSFormat : public TVisorVarnoGPSFormat_BASE {
public:
    TVisorVarnoGPSFormat();
    ~TVisorVarnoGPSFormat() override;

    // ---- Reading (RmapReader.cpp) ----
    bool Abre(const TStringNomFitx& name, DString& error, bool readOnly = true, const char* options = nullptr,
              TMonitorProc* monitor = nullptr) override;
    void Deletea() override;
    bool Abierto() const override { return fichero.Abierto(); }
    bool RecomendableLeerloTodo() const override { return false; }
    bool ReadsInParallel() const override { return true; }
    int RetornaNumeroNiveles() override { return int(niveles.size()); }
    int GetNumLevels() const override { return int(niveles.size()); }
    void GetCompresionStr(DString& text) const override;
    void GetVersionStr(DString& text) const override;
    // The one cell at the top left corner of `source`, of the level that suits the width of `dest`.
    bool Lee_Zona_Ex(const TRectIG& source, const TRectIG& dest, TParamsSubTDib& params) override;
    // Its record; unless `raw`, its pixels too.
    bool CargaCeldaDirecta(int level, int row, int column, bool raw, TCeldaRaster& cell, DString& error);
    bool Lee_Extra_Texto(DString& text, DString& error) override;
    bool Replaced() const;            // another file has taken its name since it was opened
    bool Reabre_Lectura_Escritura();  // true too when it stays read-only
    bool Reabre_Solo_Lectura();

    // ---- Writing (RmapWriter.cpp) ----
    // `kind`: RmapCellKind. Options: "/tilex=N /tiley=N", "/numlayers=N", "/version9".
    bool Crea(TDibIG& source, const TStringNomFitx& name, DString& error, TMonitorProc* monitor = nullptr,
              const char* options = nullptr, int kind = CELL_Automatic);
    // `model` only gives size, depth and palette. A tile size below 16 is the usual one.
    bool InitCrea(const TStringNomFitx& name, const TDibIG& model, DString& error,
                  const char* options = nullptr, int kind = CELL_Automatic, TSizeIG tile = {});
    bool RellenaBits(TDibIG& source, DString& error, TMonitorProc* monitor);  // the whole present level
    // Its next rows, a whole number of rows of cells but for the last.
    bool AnyadeBanda(const TDibIG& band, DString& error, TMonitorProc* monitor);
    bool AnyadeCelda(int level, int column, int row, const TDibIG& image, DString& error);
    bool Finaliza(DString& error, TMonitorProc* monitor);          // `texto_final` is written with it
    bool Guarda_Extra_Texto(const DString& text, DString& error);  // into a finished file

    bool CreateBig(const TStringNomFitx& name, int width, int height, int& bits, int count,
                   const uint32_t* palette, double scale, const DString& description, bool& inBands,
                   int& tileHeight, int& tileWidth, int& third, DString& error,
                   TMonitorProc* monitor) override;
    bool SaveNextLines(TDibIG& band, DString& error, TMonitorProc* monitor) override;
    bool CloseNextScale(bool cancel, DString& error, TMonitorProc* monitor) override;
    bool CloseSaving(bool cancel, DString& error, TMonitorProc* monitor) override;

    // ---- Copying (RmapCopy.cpp) ----
    // As it is, or with "/zoom50" from its second level on; it is open on the target afterwards. `text` null:
    // its own.
    bool GravateComo_rmap_a_rmap(const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
                                 const char* options, const DString* text);
    // One elevation tile of four: top left, bottom left, top right, bottom right. Only the first must exist.
    static bool Script_Compress4to1(const TStringNomFitx (&inputs)[4], const TStringNomFitx& output,
                                    DString& error);

    DString texto_final;

private:
    using CellMaker = std::function<bool(int column, int row, TCeldaRaster& cell, DString& error)>;

    RmapCellFormat CellFormat() const;
    bool OpenFile(bool readOnly, DString* error);
    bool ReadHeader(DString& error);
    bool ReadLevels(DString& error);
    bool ReadRecord(long long position, std::vector<uint8_t>& record);

    void ChooseCells(int kind, TSizeIG tile, const char* options);
    void WriteHeader();
    TCapaRaster* LevelToWrite(int number);  // null beyond the last one
    bool WriteCells(int level, const TRectIG& cells, const CellMaker& make, DString& error,
                    TMonitorProc* monitor);
    bool WriteCut(const TDibIG& pixels, TPointIG origin, const TRectIG& cells, bool wholeTiles,
                  DString& error, TMonitorProc* monitor);
    bool GeneraSubcapas(int lastLevel, DString& error, TMonitorProc* monitor);
    bool CreaSubcapa(int level, TVisorVarnoGPSFormat& from, int upperLevel, DString& error,
                     TMonitorProc* monitor);
    bool WriteExtraSection(const DString& text);
    bool WriteHalfSize(const TStringNomFitx& target, const DString& text, DString& error,
                       TMonitorProc* monitor, const char* options);
    bool WriteCopy(const TStringNomFitx& target, const DString* text, DString& error, TMonitorProc* monitor);

    std::mutex crit_fichero;  // held while the file is read, never while a cell is decoded
    TFicheroZKV fichero;
    uint64_t fileNumber_ = 0;  // of the disk, when it was opened
    std::vector<TCapaRaster> niveles;
    int version_rmap = 0;
    int tipo_celda = -1;  // RmapCellKind; -1: the file doesn't tell
    bool solo_lectura = true;
    bool vdem_v4 = false;
    long long pos_extra_data = 0;

    // While a new file is written.
    std::unique_ptr<FileTransaction> staged_;
    int num_niveles = 0, nivel_actual = 0;
    long long pos_tabla_niveles = 0, pos_campo_extra = 0;
};

bool Guarda_Formato_VarnoGPS(TDibIG& source, const TStringNomFitx& name, DString& error,
                             TMonitorProc* monitor);
