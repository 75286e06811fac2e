/*
 * Stores changes to an open or new shapefile. Appended shapes and single deletions go straight to
 * disk, while replaced shapes and deletions in series wait in replaced_ and going_ until
 * WriteWaiting rewrites the files. Save and Delete first call StartEditing, and NoteState
 * afterwards, so that their own writes don't pass for another program's. A deleted shape stays as
 * a null shape, listed in deleted_, and the others keep their numbers until Close drops it. For a
 * new file created_ takes the shapes instead of index_.
 */
#include "files/folders/TFitxUtils.h"
#include "files/io/Belongings.h"
#include "files/io/DiskPath.h"
#include "files/io/FileStamps.h"
#include "plugins/shp/AttributeRows.h"
#include "plugins/shp/TPrivateDataSHP.h"

bool TPrivateDataSHP::Create(std::string& error) {
    files_.Recover();
    // While this is set the file is a new one: StartEditing and its backups are left out, and
    // nothing gets its final name before Close commits.
    created_ = std::make_unique<ShapeWriter>(files_);
    return created_->Open(error);
}

bool TPrivateDataSHP::Close(std::string& error) {
    // If another program has changed the main file since the last NoteState, its version stays and
    // what waits here isn't written.
    if (!created_) return IsChangedElsewhere() || (WriteWaiting(error) && DropDeleted(error));
    return creationError_.empty() ? created_->Commit(header_, true, error) : Fail(error, creationError_);
}

void TPrivateDataSHP::NoteState() { state_ = FileStamps::Note(files_.main.c_str()); }
bool TPrivateDataSHP::IsChangedElsewhere() const { return FileStamps::Note(files_.main.c_str()) != state_; }

bool TPrivateDataSHP::StartEditing(std::string& error) {
    const bool first = replaced_.empty() && going_.empty();  // of those that are written together
    if (first && IsChangedElsewhere())
        return Fail(error, files_.main + " has been changed by another program since it was opened.");
    if (editing_) return true;
    if (!hasIndex_) return Fail(error, "Error: File " + files_.index + " not found.");
    // ReadHeaders overwrites header_. The file may say Null where Read has already found the type
    // of the shapes, so the known type is kept.
    const ShapeType typeOfRecords = header_.type;
    if (TFicheroZKV main; !ReadHeaders(main, error)) return false;
    if (header_.type == ShapeType::Null) header_.type = typeOfRecords;

    const auto backUp = [](const std::string& file) {
        if (!TFitxUtils::Verifica_Existencia_Archivo(file.c_str())) return true;
        const std::string copy = file + ".bak";
        if (!TFitxUtils::Copy_File(file.c_str(), copy.c_str())) return false;
        TakeBelongings(file, copy);
        return true;
    };
    // The main file is copied last, so its ".bak" stands for the whole set. If copying the index
    // fails, the main file isn't copied, and the next attempt starts again with all of them.
    const bool backedUp = TFitxUtils::Verifica_Existencia_Archivo((files_.main + ".bak").c_str());
    editing_ = !IsReadOnly(files_.main.c_str()) && !IsReadOnly(files_.index.c_str()) &&
               (backedUp || (backUp(files_.table) && backUp(files_.index) && backUp(files_.main)));
    return editing_ || Fail(error, "Error: Cannot open " + files_.main + " for saving.");
}

bool TPrivateDataSHP::Save(TLineAttributesPlugIn& element, ShapePoints points, bool moreFollow,
                           std::string& error) {
    if (!created_ && !StartEditing(error)) return false;
    const bool stored = Store(element, points, error);
    // Kept for Close, which must not commit a file that lacks a shape.
    if (created_ && !stored) creationError_ = error;
    // The last element of a series writes what waits, even when its own Store has failed.
    const bool written = moreFollow || WriteWaiting(error);
    NoteState();
    return written && stored;
}

bool TPrivateDataSHP::Store(TLineAttributesPlugIn& element, ShapePoints points, std::string& error) {
    // A copy, so that a refused shape leaves the type and box in header_ as they were.
    ShapeHeader header = header_;
    if (header.type == ShapeType::Null) header.type = TypeForNewFile(element.kind, points);
    if (!CanHold(header.type, points))
        return Fail(error,
                    "Error: " + files_.main + " holds another kind of shapes, and can't take this one.");
    header.box.Include(points);
    if (!HasHeights(header.type)) header.box.low = header.box.high = 0;

    if (Exists(element.number) && !deleted_.contains(element.number))
        return Replace(header, element.number, points, error);
    // Must come before TakeBack: a shape still in going_ would be made null again by the later
    // rewrite.
    if (!WriteWaiting(error)) return false;
    // A negative number asks for a deleted shape: -5 brings back 5 if the points are still the
    // same. Otherwise they are added as a new shape.
    if (element.number < 0 && TakeBack(-element.number, points))
        return element.number = -element.number, true;
    const std::string content = ComposeShape(header.type, points);
    if (created_ ? !created_->Add(content, error) : !Append(header, content, error)) return false;
    // Append has moved header_.length to the new end; without this the next line would put the old
    // one back.
    header.length = header_.length;
    header_ = header;
    element.number = int32_t(created_ ? created_->Entries().size() : index_.size());
    return true;
}

bool TPrivateDataSHP::TakeBack(int number, ShapePoints points) {
    TFicheroZKV main;
    std::string content, ignored;
    if (!deleted_.contains(number) || !main.Abre(files_.main.c_str(), kReadingMode) ||
        !ReadContent(main, number, content, ignored))
        return false;
    main.CierraEx(false);
    // Deleting overwrote only the front of the content. With the type put back, the stored bytes
    // must equal what the points give, or this isn't the same shape.
    const std::string type = ComposeShape(header_.type, points).substr(0, sizeof(ShapeType));
    content.replace(0, type.size(), type);
    if (ComposeShape(header_.type, points, content) != content ||
        !AttributeRows(files_.table).MarkDeleted({number}, false) ||
        !WriteInPlace(files_.main, index_[size_t(number - 1)].offset + IndexEntry::size, type))
        return false;
    deleted_.erase(number);
    return true;
}

// In place, in such an order that the shape exists from the moment when the main file's header counts it.
bool TPrivateDataSHP::Append(const ShapeHeader& header, std::string_view content, std::string& error) {
    const IndexEntry entry{index_.empty() ? ShapeHeader::size : index_.back().End(), std::ssize(content)};
    const int number = int(index_.size()) + 1;
    // With the format's 100-byte header and 8-byte entries, shape 3 has its entry at byte 116 and
    // makes the index 124 bytes long.
    const int64_t indexLength = ShapeHeader::size + number * IndexEntry::size;
    // The record goes where the last indexed one ends. The header's length may differ a little
    // from that: a file made by ShapeWriter can have an end mark there, which the new record
    // overwrites.
    if (entry.offset < ShapeHeader::size || std::abs(entry.offset - header.length) > IndexEntry::size)
        return Fail(error, "Error corrupt data in SHP-SHX");

    // These don't know the new shape, and a search through them would miss it.
    files_.RemoveSpatialIndexes();
    // Until the main header is written, the record and its entry lie behind the length that
    // ReadIndex goes by. After an interruption the next append writes over them.
    if (entry.End() > kLargestShapefile ||
        !WriteInPlace(files_.main, entry.offset, entry.RecordHeader(number).append(content)))
        return FailWriting(error, files_.main);
    if (!WriteInPlace(files_.index, indexLength - IndexEntry::size, entry.Bytes()))
        return FailWriting(error, files_.index);
    if (!AttributeRows(files_.table).GrowTo(number)) return FailWriting(error, files_.table);
    if (!WriteInPlace(files_.main, 0, header.Bytes(entry.End()))) return FailWriting(error, files_.main);
    // From here on the shape counts, even if the last write fails, because ReadIndex accepts an
    // entry that the index's own header leaves out.
    index_.push_back(entry);
    header_.length = entry.End();
    return WriteInPlace(files_.index, 0, header.Bytes(indexLength)) || FailWriting(error, files_.index);
}

bool TPrivateDataSHP::ReadContent(TFicheroZKV& main, int number, std::string& content,
                                  std::string& error) const {
    // The number must exist, since nothing checks it here. The record's own number and length have
    // to agree with the index before its content is read.
    const IndexEntry& entry = index_[number - 1];
    const bool agrees = GetBytes(main, entry.offset, IndexEntry::size, content) &&
                        content == entry.RecordHeader(number) &&
                        GetBytes(main, entry.offset + IndexEntry::size, entry.contentLength, content);
    return agrees || Fail(error, "Error corrupt data in SHP-SHX");
}

bool TPrivateDataSHP::Replace(const ShapeHeader& header, int number, ShapePoints points, std::string& error) {
    std::string content;
    if (const auto waiting = replaced_.find(number); waiting != replaced_.end()) {
        content = waiting->second;
    } else {
        TFicheroZKV main;
        main.Abre(files_.main.c_str(), kReadingMode);
        if (!ReadContent(main, number, content, error)) return false;
    }
    // The first content seen stays here, even after WriteWaiting. A shape moved from A to B and
    // back to A so gets its first bytes again; other changes build on the latest content.
    const std::string& original = originals_.try_emplace(number, content).first->second;
    std::string changed = ComposeShape(header.type, points, original);
    if (changed != original) changed = ComposeShape(header.type, points, content);
    if (changed == content) return true;
    header_ = header;
    replaced_[number] = std::move(changed);
    return true;
}

bool TPrivateDataSHP::WriteWaiting(std::string& error) {
    if (replaced_.empty() && going_.empty()) return true;
    const bool written = RewriteWaiting(error);
    if (written)
        // The shapes are gone even if their rows show until Close.
        AttributeRows(files_.table).MarkDeleted(going_, true);
    else
        for (const int number : going_) deleted_.erase(number);
    // Emptied after a failure too: the failed changes are dropped, and the shapes in going_ count
    // as existing again.
    replaced_.clear(), going_.clear();
    return written;
}

bool TPrivateDataSHP::RewriteWaiting(std::string& error) {
    TFicheroZKV main;
    ShapeWriter writer(files_);
    main.Abre(files_.main.c_str(), kReadingMode);
    if (!writer.Open(error)) return false;
    const std::string nothing = ComposeShape(ShapeType::Null, {}, {});
    std::string content;
    // Null shapes are copied as well, so each shape keeps its number and the table's rows needn't
    // move. Offsets may shift when a replaced shape has another length, hence the new index_ at
    // the end.
    for (int n = 1; Exists(n); n++) {
        if (!ReadContent(main, n, content, error)) return false;
        if (const auto changed = replaced_.find(n); changed != replaced_.end()) content = changed->second;
        if (going_.contains(n)) content.replace(0, nothing.size(), nothing);  // the rest may come back
        if (!writer.Add(content, error)) return false;
    }
    ShapeHeader header = header_;
    if (!writer.Commit(header, false, error)) return false;
    header_ = header;
    index_ = writer.Entries();
    return true;
}

bool TPrivateDataSHP::Delete(int number, bool moreFollow, std::string& error) {
    if (!created_ && !StartEditing(error)) return false;
    const bool deleted = Remove(number, moreFollow, error);
    NoteState();
    return deleted;
}

bool TPrivateDataSHP::Remove(int number, bool moreFollow, std::string& error) {
    if (!Exists(number) || deleted_.contains(number)) return Fail(error, "Error in Line.dababaseid");
    // When 4, 5 and 6 are deleted in series, 4 and 5 only gather in going_, and 6, the last, has
    // the files rewritten once for all three.
    if (moreFollow || !going_.empty()) {
        deleted_.insert(number), going_.insert(number);
        return moreFollow || WriteWaiting(error);
    }
    if (!WriteWaiting(error)) return false;
    // It keeps its length, and with it the others their places: many go as quickly as one.
    TFicheroZKV main;
    std::string content;
    main.Abre(files_.main.c_str(), kReadingMode);
    // Confirms that the index leads to this shape's record before anything is overwritten.
    if (!ReadContent(main, number, content, error)) return false;
    main.CierraEx(false);
    if (!WriteInPlace(files_.main, index_[size_t(number - 1)].offset + IndexEntry::size,
                      ComposeShape(ShapeType::Null, {}, {})))
        return FailWriting(error, files_.main);
    deleted_.insert(number);
    // The shape is gone even if its row shows until Close.
    AttributeRows(files_.table).MarkDeleted({number}, true);
    return true;
}

bool TPrivateDataSHP::DropDeleted(std::string& error) {
    if (deleted_.empty()) return true;
    // Beside a table that can't follow, the null shapes keep the others in step with it.
    const AttributeRows rows(files_.table);
    // The largest deleted number needs a row, or CopyWithout would subtract rows that the table
    // doesn't have.
    const bool follows =
        rows.Exist() && rows.Count() >= *deleted_.rbegin() && !IsReadOnly(files_.table.c_str());
    if (!follows && TFitxUtils::Verifica_Existencia_Archivo(files_.table.c_str())) return true;

    TFicheroZKV main;
    ShapeWriter writer(files_);
    main.Abre(files_.main.c_str(), kReadingMode);
    if (!writer.Open(error)) return false;
    ShapeHeader header = header_;
    header.box.started = false;  // it may become smaller
    std::string content;
    // Without shape 2 of 4, shapes 3 and 4 become 2 and 3. CopyWithout closes up the rows in the
    // same way.
    for (int n = 1; Exists(n); n++) {
        if (deleted_.contains(n)) continue;
        if (!ReadContent(main, n, content, error) || !writer.Add(content, error)) return false;
        header.box.IncludeOutline(content);
    }
    // The table must be staged before the writer commits, so that it is moved into place along
    // with the other two files.
    if (!rows.CopyWithout(deleted_, ShapeFiles::Staged(files_.table)))
        return FailWriting(error, files_.table);
    return writer.Commit(header, false, error);
}
