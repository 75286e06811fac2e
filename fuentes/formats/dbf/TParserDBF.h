#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/Vectors.h"
#include "files/TFicheroZKV.h"

class TDiccionarioZKV;

// One column of a dBASE table.
struct TCampoDBF {
    static constexpr char kText = 'C', kNumber = 'N', kDate = 'D', kLogical = 'L';
    static constexpr uint8_t kTypedText = 120, kTypedFigure = 15;  // wide enough for what will be typed

    DString name;  // files keep ten bytes of it
    char type = kText;
    uint8_t width = 0, decimals = 0;
    int offset = 0;  // from the first byte behind a record's flag
    int link = -1;   // see VinculaHeaders

    static int DecimalsOf(std::string_view number);  // how many digits follow its point; -1: it is none

    bool operator==(const TCampoDBF& other) const;
    bool Compatible(const TCampoDBF& other);  // of the same name and type; this one becomes as wide as both
};

// ReplaceValue: values of another table go into the records with the same identifier.
struct TReplaceValueData {
    TStringNomFitx table, alternateTable;
    DString fieldToChange, fieldId;              // columns of the first
    DString fieldUsedToChanged, replaceFieldId;  // of the second
    DString replaceFieldCondition, condition;    // only its records with this value count; may be empty
};

// SplitData: records are numbered by groups of equal value, and so are those related to them.
struct TSplitData {
    TStringNomFitx table, relationalTable;
    DString fieldUsedToSplitData, fieldId, fieldToChange;
    DString counter;  // the next number
};

// A dBASE III table, worked on in its file or through an image of it in memory. One thread at a time.
//
// Cells are trimmed texts in the program's code page, whatever the column's type. Records and columns count
// from 0; a column that isn't there throws, a record that isn't there is empty and raises a warning. Changes
// go to the file and the image, and answer false for a table that is only read; Cierra tells whether they all
// reached the disk.
class TParserDBF {
public:
    static constexpr int kWidestColumn = 254;  // bytes

    TParserDBF() = default;
    virtual ~TParserDBF() = default;

    VectorS<TCampoDBF> columns;
    int codepage = 0;   // of the stored texts; 0: unknown, or a new table's own. Set it before opening
    int PageOfTexts();  // told by their letters when it is unknown; 0: they are ASCII

    // ---- The file (TParserDBF.cpp) ----
    // else, or when it must, to be read
    bool Abre(const TStringNomFitx& name, DString& error, bool writable);
    bool WorkOnCopy(const TStringNomFitx& copy, DString& error);  // makes that file, which takes all changes
    bool Crea(const TStringNomFitx& name, DString& error);        // with `columns`, and no records
    bool CreaCopiandoHeader(const TStringNomFitx& name, const TParserDBF& model, DString& error);
    bool Cierra(DString* error = nullptr);
    const TStringNomFitx& Name() const { return name_; }
    bool Writable() const { return writable_; }
    int HeaderSize() const { return headerSize_; }
    int RecordLength() const { return recordLength_; }

    void ImportaHeader(const TParserDBF& model);
    bool ComparaHeader(const TParserDBF& other) const;
    bool CompatibleHeader(const TParserDBF& other);  // widens and adds columns to hold the other's too
    int GetNumCampo(const char* name) const;         // in any letter case; -1: none

    // Columns of texts and numbers grow up to kWidestColumn. The table is written anew then; all else in it
    // stays, and rows that were read before can still be written back.
    int BytesOf(const CDString& text);                    // in a cell
    bool HasLettersOf(const CDString& text);              // ... that other programs read, too
    bool CanHold(int column, const CDString& value);      // once there is room for it
    bool MakeRoomFor(int column, const CDString& value);  // else SetValorCampo cuts it
    bool BecomeAsWideAs(const TParserDBF& other);         // that has the same columns

    void Cache_To_Ram(TMonitorProc* monitor, long long maxBytes);  // unless it is larger; 0 or less: no limit
    void DeleteCache();

    // ---- Cells and records (TParserDBF.cpp) ----
    int Numero() const { return count_; }
    void GetValorCampo(int record, int column, DString& value);
    bool SetValorCampo(int record, int column, const CDString& value);  // the table grows to hold the record
    void GetRegistro(int record, char* bytes);                          // RecordLength of them
    std::string ReadRecord(int record);
    bool WriteRecord(int record, std::string_view bytes);  // grows too; they are padded or cut
    int Crea_Nuevo_Registro();                             // a blank one; its index, or -1
    bool Incre_Registros(int count);                       // grows or shrinks to so many
    bool SetNumero(int count);                             // only in the file's header
    bool CopiaRegistro(TParserDBF& source, int record);    // appends it
    bool Elimina_Registro(int record) { return RemoveRecords({record}); }
    bool RemoveRecords(std::vector<int> records);  // in one pass; the later ones move up
    // The table becomes these rows, in this order; -1 is a blank one. One pass.
    bool KeepRows(std::span<const int> rows);

    // ---- Whole tables (TableOperations.cpp) ----
    // Sorts the image, if there is one, by whole numbers; the file keeps its order.
    void Sort(int column, TMonitorProc* monitor, bool asReal) { Sort2({&column, 1}, monitor, asReal); }
    void Sort2(std::span<const int> keys, TMonitorProc* monitor, bool asReal);
    int SortedColumn() const { return sortedColumn_; }  // -1: none
    // From the first to the last record whose sorted column holds that text; both -1 when none does.
    void SeleccionaRegistrosOrdenados(const CDString& value, int& first, int& last);

    void VinculaHeaders(TParserDBF& other);                      // links columns of the same name and type
    bool CopiaRegistroVinculado(TParserDBF& other, int record);  // appends its linked cells

    // Rules are "source column|its place from 1|target column", one for each column here. Reasons are
    // appended.
    bool MueveCampo(int record, TParserDBF& source, const VectorS<DString>& rules, DString& errors,
                    const TDiccionarioZKV& dictionary);
    static bool FileConverter(const TStringNomFitx& source, const TStringNomFitx& target,
                              const TStringNomFitx& sample, const VectorS<DString>& rules,
                              TMonitorProc* monitor, DString& errors, const TDiccionarioZKV& dictionary);
    static bool FormatConversion(const TStringNomFitx& ruleFile, TMonitorProc* monitor, DString& errors);
    static bool ReplaceValue(const TReplaceValueData& data, DString& errors, TMonitorProc* monitor);
    // lists in "splitter.txt"
    static bool SplitData(TSplitData& data, DString& errors, TMonitorProc* monitor);

private:
    bool ReadHeader(DString& error);
    bool ReadColumns(DString& error);
    long long FilePosition(int record) const;
    char* InImage(int record) { return image_.data() + size_t(record) * recordLength_; }
    std::string_view Bytes(int record, int offset, int size);  // valid until the next call
    bool Write(int record, int offset, std::string_view bytes);
    int PageToRead() const { return codepage > 0 ? codepage : pageIfUnnamed_; }
    int PageFor(const CDString& text);
    bool Widen(int column, int width, int decimals);
    bool WriteWider(std::string header);
    void FitOldRecord(std::string& record) const;
    long long Key(int record, int column, bool asReal);

    TStringNomFitx name_;
    TFicheroZKV file_;
    bool writable_ = false, cached_ = false, sortedAsReal_ = false;
    int headerSize_ = 0, recordLength_ = 0, count_ = 0;
    int pageIfUnnamed_ = 1;           // UTF-8, or else Western
    int pageIfAscii_ = 0;             // of new texts
    std::optional<int> pageOfTexts_;  // none: nobody has asked for it
    int sortedColumn_ = -1;
    int autoID_ = 0;              // the last number that MueveCampo gave
    std::vector<char> image_;     // the records
    std::vector<int> fileOrder_;  // where each record of a sorted image is in the file
    std::string buffer_;

    struct Widening {
        size_t length;    // of the records before
        size_t at, more;  // where they got so many blanks
    };
    std::vector<Widening> widenings_;  // since the table was opened
};
