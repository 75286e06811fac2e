#include "plugins/web/Definition.h"

#include "plugins/common/Files.h"
#include "plugins/common/Host.h"
#include "plugins/common/Text.h"

bool Definition::Read(const std::string& path, std::string_view sectionLine, std::string& error) {
    constexpr size_t kShortestLine = 3;
    constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
    std::optional<std::string> content = ReadWholeFile(path);
    if (!content) return Fail(error, "error reading file: " + path);
    if (content->starts_with(kByteOrderMark)) content->erase(0, kByteOrderMark.size());

    for (const std::string_view line : text::Lines(*content)) {
        hasSection_ = line == sectionLine;
        if (hasSection_) break;
        const size_t equals = line.find('=');
        if (line.size() < kShortestLine || equals == 0 || equals == line.npos)
            return Fail(error, "Error in file map");
        values_[text::Capitals(line.substr(0, equals))] = line.substr(equals + 1);
    }
    return true;
}

std::string Definition::Text(const char* key, const char* standard) const {
    const auto found = values_.find(key);
    return found == values_.end() ? standard : found->second;
}

int Definition::Integer(const char* key, int standard) const {
    return values_.contains(key) ? text::Integer(Text(key)) : standard;
}

double Definition::Decimal(const char* key, double standard) const {
    return values_.contains(key) ? text::Decimal(Text(key)) : standard;
}

std::optional<std::string> EmbeddedCalibration(const std::string& path, std::string_view sectionLine) {
    const std::string content = ReadWholeFile(path).value_or("");
    std::optional<std::string> calibration;
    for (const std::string_view line : text::Lines(content)) {
        if (calibration)
            calibration->append(line).append("\n\r");
        else if (line == sectionLine)
            calibration.emplace();
    }
    return calibration;
}
