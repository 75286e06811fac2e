#pragma once
#include <string>
#include <vector>

// The postcodes of an address index. An area may have several, the nearest to its centre first, and several
// areas the same one.
class PostcodeTable {
public:
    PostcodeTable() = default;
    // `slots`: one text in each `width` bytes, for each of `areas`.
    PostcodeTable(std::string slots, size_t width, std::vector<int> areas);

    std::vector<std::string_view> BuscaPostCodeListPorArea(int area) const;
    std::string_view BuscaPostCodePorArea(int area) const;  // the first; may be empty
    std::vector<int> AreasWith(std::string_view postcode) const;
    size_t MemoryUsed() const { return slots_.size() + 3 * sizeof(int) * areas_.size(); }

private:
    std::string_view Text(int entry) const;

    std::string slots_;
    size_t width_ = 0;
    std::vector<int> areas_, byArea_, byText_;
};
