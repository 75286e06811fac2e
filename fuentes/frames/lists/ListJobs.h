#pragma once
#include <vector>

#include "frames/lists/ListRows.h"
#include "frames/lists/TPaginaWEBTabla.h"

// The long work of a list, in steps of a few milliseconds: fields can only be read on the main thread, whose
// window goes on between the steps. A job is cancelled by deleting it. Its rows outlive it, but may change.

class ListJob {
public:
    virtual ~ListJob() = default;
    virtual bool Step() = 0;           // true: done
    virtual double Share() const = 0;  // how far it is, 0 to 1
};

// Orders the rows by a field: numbers as numbers, texts whatever their case and accents. Equal rows keep
// their order in both directions, and those without a value go last. Each value is fetched once.
class ListSort : public ListJob {
public:
    ListSort(const ListRows& rows, TEnumCampo field, int direction);  // 1 ascending, -1 descending
    bool Step() override;
    double Share() const override;
    std::vector<int> Order() const;  // the indexes, once it is done

private:
    struct Key {
        double number;
        int index;
    };
    void FetchKeys();
    void Merge();
    double FetchText(int index);
    template <class Work>
    void WithOrder(Work work);

    const ListRows& rows_;
    const TEnumCampo field_;
    const int direction_;
    const bool numbers_;
    const size_t count_;
    std::vector<Key> keys_;
    std::vector<DString> texts_;  // by index; none for numbers
    size_t run_, merged_ = 0;     // the length of the runs that are in order; how far pairs of them are one
};

// What is looked for, in any letter case of any alphabet.
class SoughtText {
public:
    SoughtText() = default;
    SoughtText(DString text, unsigned long long columns);  // bit c modulo 64: column c; 0: all

    bool Empty() const { return !capitals_.strlen(); }
    bool InColumn(int column) const { return !Empty() && (!columns_ || columns_ >> column % 64 & 1); }
    bool FoundIn(const DString& text) const;
    std::pair<int, int> Span(const DString& text) const;  // in its bytes; both -1: it isn't there

private:
    DString Comparable(DString text) const;

    DString capitals_;
    bool plain_ = true;  // without accents
    unsigned long long columns_ = 0;
};

// Finds the rows that hold a text.
class ListFind : public ListJob {
public:
    // `order`: the indexes as they are shown; those beyond it follow as they come.
    ListFind(const ListRows& rows, const std::vector<int>& order, const std::vector<TEnumCampo>& columns,
             const SoughtText& sought);
    bool Step() override;
    double Share() const override { return double(place_) / std::max(rows_.Count(), 1); }

    std::vector<int> found;  // indexes, as they are shown; may be taken away between steps

private:
    const ListRows& rows_;
    const std::vector<int>& order_;
    const SoughtText sought_;
    std::vector<TEnumCampo> fields_;
    int place_ = 0;
};

// Writes rows as a web page. Until it is done the old file stays.
class ListExport : public ListJob {
public:
    // Without `order`: the first `count` rows of the data.
    ListExport(const ListRows& rows, std::vector<int> order, int count, std::vector<TEnumCampo> columns,
               const TStringNomFitx& file, bool temporary);
    bool Step() override;
    double Share() const override { return double(row_) / std::max(count_, 1); }

    const TStringNomFitx file;
    bool saved = false;
    DString error;

private:
    bool WriteCell(int index, TEnumCampo field);

    const ListRows& rows_;
    const std::vector<int> order_;
    const int count_;
    const std::vector<TEnumCampo> columns_;
    TPaginaWEBTabla page_;
    int row_ = 0;
};
