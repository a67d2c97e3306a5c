# Runs a part of a script. It has a file of its own, as that is what "exit" ends.
if ([Lumra.Script]::IsExpression) {
    # Of several statements the last value counts, or that of a "return". Without one, it may set the result itself.
    . ([Lumra.Script]::Part) | Select-Object -Last 1 | ForEach-Object { $Result = $_ }
} else {
    . ([Lumra.Script]::Part)
}
[Lumra.Script]::End = 'Whole'
