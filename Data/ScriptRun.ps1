# Runs the parts of a script. They have a file of their own, as that is what "exit" ends.
[Lumra.Script]::End = 'Exit'
foreach ($_ in [Lumra.Script]::Parts) { . $_ }
[Lumra.Script]::End = 'Whole'
