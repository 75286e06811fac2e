#pragma once
#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <functional>
#include <map>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

// The cases of fixtures/geometry.tsv: values that other programs computed, one a line, with the command that
// gave them.
//
// Each test serves the lines that it has a function for. A function gets the numbers of the input ("lon=0.1
// lat=41") and the whole line, and answers numbers under the names of the expected ones.
struct GeometryRow {
    using Values = std::map<std::string, double>;

    std::string what, input, expected, tolerance, command;

    // "x=12.5 m, y=3" -> x 12.5, y 3, in this order
    static std::vector<std::pair<std::string, double>> Numbers(const std::string& t) {
        std::vector<std::pair<std::string, double>> v;
        std::istringstream words(t);
        for (std::string w; words >> w;) {
            const size_t equals = w.find('=');
            if (equals != w.npos &&
                w.find_first_of("0123456789", equals) == equals + 1 + (w[equals + 1] == '-'))
                v.emplace_back(w.substr(0, equals), std::stod(w.substr(equals + 1)));
        }
        return v;
    }
};

using GeometryFunction = std::function<GeometryRow::Values(GeometryRow::Values, const GeometryRow&)>;

// Runs every line whose first column begins with a name of the table. Each name must serve a line.
inline void CheckGeometryRows(const std::map<std::string, GeometryFunction>& functions) {
    std::ifstream file(TEST_FIXTURES "/geometry.tsv");
    std::map<std::string, int> served;
    for (std::string line; std::getline(file, line);) {
        GeometryRow r;
        std::istringstream columns(line);
        for (std::string* c : {&r.what, &r.input, &r.expected, &r.tolerance, &r.command})
            std::getline(columns, *c, '\t');
        for (const auto& [name, function] : functions) {
            if (!r.what.starts_with(name)) continue;
            ++served[name];
            SCOPED_TRACE(line);
            const auto input = GeometryRow::Numbers(r.input);
            GeometryRow::Values result = function({input.begin(), input.end()}, r);
            // "0.002 m" for all values, or one tolerance for each: "2e-4 rel;0.02 deg"
            std::istringstream tolerances(r.tolerance);
            double limit = 0;
            std::string unit;
            for (const auto& [value, e] : GeometryRow::Numbers(r.expected)) {
                if (std::string t; std::getline(tolerances, t, ';')) std::istringstream(t) >> limit >> unit;
                ASSERT_TRUE(result.contains(value)) << value;
                EXPECT_NEAR(result[value], e, unit == "rel" ? limit * std::fabs(e) : limit) << value;
            }
        }
    }
    for (const auto& [name, function] : functions) EXPECT_GT(served[name], 0) << name;
}
