#pragma once
#include <cstdint>
#include <set>
#include <string>

// The rows of the ".dbf" table beside a shapefile, whatever they hold; the first has the number 1, as its
// shape has. The host may have the table open: changes in place move no row. Without a table they all
// succeed.
class AttributeRows {
public:
    explicit AttributeRows(std::string file);

    bool Exist() const { return rowSize_ > 0; }
    int64_t Count() const { return count_; }

    bool GrowTo(int64_t count);  // with blank rows
    bool MarkDeleted(const std::set<int>& numbers, bool deleted) const;
    bool CopyWithout(const std::set<int>& numbers, const std::string& copy) const;

private:
    int64_t Offset(int64_t number) const { return headerSize_ + (number - 1) * rowSize_; }

    std::string file_;
    int64_t count_ = 0, headerSize_ = 0, rowSize_ = 0;
};
