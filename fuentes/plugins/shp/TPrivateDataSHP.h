#pragma once
#include <map>
#include <memory>
#include <set>

#include "plugins/shp/ShapeFiles.h"

// One open shapefile.
//
// A shape's number is its place in the file and in the table, from 1, and holds until the file is closed: a
// deleted shape stays as a null shape with a row that is marked deleted, and both go at Close. Every edit is
// on the disk when it returns, and a crash leaves the old state or the new one. The first edit leaves ".bak"
// copies. What another program has changed meanwhile isn't edited. A created file only takes new shapes, and
// appears at Close unless one of them failed.
class TPrivateDataSHP {
public:
    explicit TPrivateDataSHP(const std::string& path) : files_(path) {}

    bool Open(std::string& error);
    bool Create(std::string& error);
    bool Close(std::string& error);
    bool HasIndex() const { return hasIndex_; }

    // False without a text after a cancel.
    bool Read(TReadVectorMapPlugIn& host, Progress progress, std::string& error);

    // Replaces the shape of the element's number, or appends one and gives the element its number. With the
    // number -n the deleted shape n comes back as it was written. A shape that hasn't changed isn't written.
    // With `moreFollow` a replaced or deleted one waits for the next edit, to be written with it.
    bool Save(TLineAttributesPlugIn& element, ShapePoints points, bool moreFollow, std::string& error);
    bool Delete(int number, bool moreFollow, std::string& error);

private:
    bool ReadHeaders(TFicheroZKV& main, std::string& error);
    bool ReadIndex(std::string& error);
    bool Exists(int number) const { return number >= 1 && number <= std::ssize(index_); }

    void NoteState();
    bool IsChangedElsewhere() const;  // numbers and offsets may mean other shapes by now
    bool StartEditing(std::string& error);
    bool Store(TLineAttributesPlugIn& element, ShapePoints points, std::string& error);
    bool ReadContent(TFicheroZKV& main, int number, std::string& content, std::string& error) const;
    bool TakeBack(int number, ShapePoints points);
    bool Remove(int number, bool moreFollow, std::string& error);
    bool Append(const ShapeHeader& header, std::string_view content, std::string& error);
    bool Replace(const ShapeHeader& header, int number, ShapePoints points, std::string& error);
    bool WriteWaiting(std::string& error);
    bool RewriteWaiting(std::string& error);
    bool DropDeleted(std::string& error);

    ShapeFiles files_;
    ShapeHeader header_;
    std::vector<IndexEntry> index_;
    std::set<int> deleted_, going_;  // the latter are still to be written, too
    // The first content of replaced shapes, for when an edit is undone; and what is still to be written.
    std::map<int, std::string> originals_, replaced_;
    bool hasIndex_ = false, editing_ = false;
    DString state_;  // the main file's, when this last read or wrote it
    std::unique_ptr<ShapeWriter> created_;
    std::string creationError_;
};
