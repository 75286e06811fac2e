#pragma once

#include <memory>
#include <span>
#include <vector>

#include "elements/TElementoGPS.h"
#include "elements/fields/TCampos.h"

class FileTransaction;
class TDatosPRT;
class TDatosShapeDBF;
class TParserDBF;

// The attribute table of a shapefile or another vector source, with its template, as an element.
//
// Each column is the registered field "ShapesDBF::" + its name. Records count from 0, and are seen through
// TDatosShapeDBF, which must not outlive the table. One thread at a time.
class TShapesDBFParser : public TElementoGPS {
public:
    explicit TShapesDBFParser(TElementoGPS* parent = nullptr);
    ~TShapesDBFParser() override;

    int codepage = 0;                    // of its texts; 0: the program's. Set it before Abre
    TCampos fields;                      // one for each column
    std::unique_ptr<TParserDBF> table;   // null while it is closed
    std::unique_ptr<TDatosPRT> pattern;  // its template; may be null

    bool Abre(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool writable);
    // Writes a table with a record for each element, and its template; both files or neither. With a
    // transaction they are only staged in it, and this stays closed.
    bool Crea(const TStringNomFitx& file, const TCampos& columns, VectorP<TElementoGPS>& elements,
              DString& error, TMonitorProc* monitor, FileTransaction* transaction = nullptr);
    static bool StageCodepage(const TStringNomFitx& side, int codepage, FileTransaction& files,
                              DString& error);
    bool CreaCopiandoHeader(const TStringNomFitx& file, const TShapesDBFParser& model, DString& error);
    bool Cierra(DString* error = nullptr);  // false: not all changes could be written

    int Numero() const override;              // of records; -1 while it is closed
    int Busca_Campo(TEnumCampo field) const;  // its column; -1: none
    TEnumCampo NameField() const;             // of the column that is the features' name; CAMPO_None: none
    bool GetDatosShape(int record, TDatosShapeDBF& view);
    int NuevoDatosShape(TDatosShapeDBF& view, int record);  // the same, or appends that record; -1: neither
    bool CopiaRegistro(TShapesDBFParser& source, int record);
    // The later records move up: who holds views renumbers them.
    bool Elimina_Registro(int record) { return RemoveRecords({record}); }
    bool RemoveRecords(std::vector<int> records);  // in one pass
    // The table becomes these rows, in this order; -1 is a blank one. One pass.
    bool KeepRows(std::span<const int> rows);
    std::string RawRow(int record);  // as it is stored, to take a change back
    void SetRawRow(int record, std::string_view bytes);
    bool Colores_En_Dbf() const;  // the template takes anything from the table

    void Cache_To_Ram(TMonitorProc* monitor, long long maxBytes);  // as TParserDBF
    void DeleteCache();
    void Sort(TEnumCampo field, TMonitorProc* monitor, bool asReal) { Sort2({&field, 1}, monitor, asReal); }
    void Sort2(std::span<const TEnumCampo> keys, TMonitorProc* monitor, bool asReal);
    // Replaces the list, which owns them. It bisects when the table is sorted by that field.
    bool CreateDataSetWhereEqual(TEnumCampo field, const DString& value, VectorP<TDatosShapeDBF>& records);

    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    void Obten_Campos_Props(TCampos& shown) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;

private:
    bool ReadCells(VectorP<TElementoGPS>& elements, std::string& cells, DString& error,
                   TMonitorProc* monitor);
    bool WriteCells(const std::string& cells, int rows);
};
